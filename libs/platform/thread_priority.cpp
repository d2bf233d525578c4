#include "platform/thread_priority.h"

#include <atomic>
#include <chrono>

#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

#include "base/log.h"
#include "base/result.h"
#include "platform/bus.h"

namespace thread_priority {
namespace {

using namespace std::chrono_literals;

// Most users may not lower a nice value themselves. On desktops, RealtimeKit does it for them.
Result<void> ask_rtkit(int nice) {
  constexpr const char* RTKIT = "org.freedesktop.RealtimeKit1";
  try {
    const auto bus = sdbus::createSystemBusConnection();
    sdbus::createProxy(*bus, bus::Name(RTKIT), sdbus::ObjectPath("/org/freedesktop/RealtimeKit1"))
        ->callMethod("MakeThreadHighPriority")
        .onInterface(RTKIT)
        .withTimeout(500ms)
        .withArguments(uint64_t(gettid()), int32_t(nice));
    return {};
  } catch (const sdbus::Error& error) {
    return std::unexpected(base::Error{error.getMessage()});
  }
}

}

bool raise(Kind kind, const char* thread_name) {
  const char* purpose = kind == Kind::Audio ? "voice audio" : "go live";
  const int nice = kind == Kind::Audio ? -11 : -5;
  // Threads that this one starts, such as decoders, get ordinary priority. If this is refused, they are raised as well.
  const sched_param ordinary{};
  sched_setscheduler(0, SCHED_OTHER | SCHED_RESET_ON_FORK, &ordinary);
  const auto raised = setpriority(PRIO_PROCESS, gettid(), nice) == 0 ? Result<void>{} : ask_rtkit(nice);
  static std::atomic<bool> was_refused = false;
  if (raised)
    log::info("voice::timer", "{}: {} thread runs at raised priority (nice {})", purpose, thread_name, nice);
  else if (!was_refused.exchange(true))
    log::warn("voice::timer", "{}: the system refused to raise the priority of the {} thread ({})", purpose,
              thread_name, raised.error().text);
  return raised.has_value();
}

}
