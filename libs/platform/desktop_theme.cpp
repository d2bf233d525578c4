#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include <sdbus-c++/sdbus-c++.h>

#include "base/log.h"
#include "platform/desktop_look.h"

namespace desktop_look {
namespace {

constexpr char SETTINGS[] = "org.freedesktop.portal.Settings";
constexpr char GROUP[] = "org.freedesktop.appearance";
constexpr char KEY[] = "color-scheme";

// The desktop portal's numbers.
enum Scheme : uint32_t { NoWish, Dark, Light };

class SchemeWatcher {
 public:
  SchemeWatcher() {
    try {
      watch();
    } catch (const sdbus::Error& error) {
      log::info("platform", "no word from the desktop about its theme: {}", error.getMessage());
    }
  }

  std::optional<bool> dark() const {
    const uint32_t scheme = scheme_;
    return scheme == NoWish ? std::nullopt : std::optional(scheme == Dark);
  }

 private:
  void watch() {
    proxy_ = sdbus::createProxy(sdbus::createSessionBusConnection(), "org.freedesktop.portal.Desktop",
                                "/org/freedesktop/portal/desktop");
    proxy_->uponSignal("SettingChanged")
        .onInterface(SETTINGS)
        .call([this](const std::string& group, const std::string& key, const sdbus::Variant& value) {
          if (group == GROUP && key == KEY) take(value);
        });
    proxy_->finishRegistration();
    proxy_->callMethodAsync("Read")
        .onInterface(SETTINGS)
        .withArguments(std::string(GROUP), std::string(KEY))
        .uponReplyInvoke([this](const sdbus::Error* error, const sdbus::Variant& value) {
          if (!error) take(value);
        });
  }

  // Read wraps the value once more than the signal does.
  void take(sdbus::Variant value) {
    while (value.containsValueOfType<sdbus::Variant>()) value = value.get<sdbus::Variant>();
    if (value.containsValueOfType<uint32_t>()) scheme_ = value.get<uint32_t>();
  }

  std::atomic<uint32_t> scheme_ = NoWish;
  std::unique_ptr<sdbus::IProxy> proxy_;  // goes first: its thread writes into the above
};

}

std::optional<bool> prefers_dark() {
  static const SchemeWatcher watcher;
  return watcher.dark();
}

}
