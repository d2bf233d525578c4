#include "platform/network_state.h"

#include <atomic>
#include <memory>
#include <optional>

#include "base/log.h"
#include "platform/portal.h"

namespace network_state {
namespace {

constexpr char MONITOR[] = "org.freedesktop.portal.NetworkMonitor";

class Watcher {
 public:
  Watcher() {
    try {
      proxy_ = portal::connect(*bus_.emplace());
      proxy_->uponSignal("changed").onInterface(MONITOR).call([this] { ask(); });
      bus::listen(*proxy_);
    } catch (const sdbus::Error& error) {
      log::info("platform", "no word from the desktop about the network: {}", error.getMessage());
    }
  }

  uint32_t returns() const { return returns_; }

 private:
  void ask() {
    proxy_->callMethodAsync("GetAvailable")
        .onInterface(MONITOR)
        .uponReplyInvoke([this](bus::Failure error, bool is_available) {
          if (!error && is_available) ++returns_;
        });
  }

  std::atomic<uint32_t> returns_;
  std::optional<portal::Bus> bus_;  // destroyed before the counter above, to which its thread writes
  std::unique_ptr<sdbus::IProxy> proxy_;
};

}

uint32_t returns() {
  static const Watcher watcher;
  return watcher.returns();
}

}
