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

// A connection with a thread that hands out its answers and signals. The library's own thread would abort the program
// when the bus goes away, as it does at a log-out. Throws sdbus::Error without a bus.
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

// Call this before the portal's method, and pass the options on to that: they get a token by which the answer is known.
// The answer is heard for as long as the result is kept.
std::unique_ptr<sdbus::IProxy> expect_answer(sdbus::IConnection&, Options&, Answered);

}
