#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <thread>

#include "platform/bus.h"

// The desktop's portals on the session bus. Private to this library.
namespace portal {

constexpr char NAME[] = "org.freedesktop.portal.Desktop", PATH[] = "/org/freedesktop/portal/desktop";

using Options = std::map<std::string, sdbus::Variant>;
using Answered = std::function<void(uint32_t refused, const Options& results)>;

// A connection to the session bus, with a thread that calls back for answers and signals. sdbus-c++ has such a thread,
// too, but that would abort the program when the bus ends, as at a log-out. Throws sdbus::Error if there is no bus.
class Bus {
 public:
  Bus();
  ~Bus();
  sdbus::IConnection& operator*() const { return *connection_; }

 private:
  const std::unique_ptr<sdbus::IConnection> connection_ = sdbus::createSessionBusConnection();
  std::thread thread_;
};

std::unique_ptr<sdbus::IProxy> connect(sdbus::IConnection&);

// Call this before the portal's method, and pass the same options to that: this adds a token to them which identifies
// the answer. Keep the result until the answer has come.
std::unique_ptr<sdbus::IProxy> expect_answer(sdbus::IConnection&, Options&, Answered);

}
