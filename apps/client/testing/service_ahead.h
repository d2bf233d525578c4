#pragma once

#include <chrono>
#include <ctime>

#include <fmt/chrono.h>

#include "discord/api/service_clock.h"

namespace testing {

// While it exists, the service's clock is ahead of this computer's; with less than zero, it is behind.
class ServiceAhead {
 public:
  explicit ServiceAhead(std::chrono::milliseconds by) { compare(by); }
  ~ServiceAhead() { compare({}); }
  ServiceAhead(const ServiceAhead&) = delete;

 private:
  static void compare(std::chrono::milliseconds by) {
    const auto there = fmt::gmtime(std::time(nullptr) + by / std::chrono::seconds(1));
    discord::http::compare_clocks({{"Date", fmt::format("{:%a, %d %b %Y %H:%M:%S} GMT", there)}});
  }
};

}
