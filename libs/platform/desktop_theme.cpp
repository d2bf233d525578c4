#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "base/log.h"
#include "platform/desktop_look.h"
#include "platform/portal.h"

namespace desktop_look {
namespace {

constexpr char SETTINGS[] = "org.freedesktop.portal.Settings";

// A setting of the desktop's portal.
struct Setting {
  const char *group, *key;
};
enum : size_t { Scheme, Animations, Contrast, COUNT };
constexpr Setting ASKED[COUNT]{{"org.freedesktop.appearance", "color-scheme"},
                               {"org.gnome.desktop.interface", "enable-animations"},
                               {"org.freedesktop.appearance", "contrast"}};

enum SchemeNumber : uint32_t { NoWish, Dark, Light, NotTold };  // GNOME reports NoWish for its light look

class SettingsWatcher {
 public:
  SettingsWatcher() {
    try {
      watch();
    } catch (const sdbus::Error& error) {
      log::info("platform", "no word from the desktop about its looks: {}", error.getMessage());
    }
  }

  uint32_t operator[](size_t setting) const { return values_[setting]; }

 private:
  void watch() {
    proxy_ = portal::connect(*bus_.emplace());
    proxy_->uponSignal("SettingChanged")
        .onInterface(SETTINGS)
        .call([this](const std::string& group, const std::string& key, const sdbus::Variant& value) {
          for (size_t i = 0; i < COUNT; ++i) {
            if (group == ASKED[i].group && key == ASKED[i].key) take(i, value);
          }
        });
    bus::listen(*proxy_);
    for (size_t i = 0; i < COUNT; ++i) {
      proxy_->callMethodAsync("Read")
          .onInterface(SETTINGS)
          .withArguments(std::string(ASKED[i].group), std::string(ASKED[i].key))
          .uponReplyInvoke([this, i](bus::Failure error, const sdbus::Variant& value) {
            if (!error) take(i, value);
          });
    }
  }

  // The method Read wraps the value once more than the signal does.
  void take(size_t setting, sdbus::Variant value) {
    while (value.containsValueOfType<sdbus::Variant>()) value = value.get<sdbus::Variant>();
    if (value.containsValueOfType<uint32_t>()) values_[setting] = value.get<uint32_t>();
    if (value.containsValueOfType<bool>()) values_[setting] = value.get<bool>();
  }

  std::atomic<uint32_t> values_[COUNT]{NotTold, true, false};
  std::optional<portal::Bus> bus_;  // destroyed before the values above, to which its thread writes
  std::unique_ptr<sdbus::IProxy> proxy_;
};

const SettingsWatcher& settings() {
  static const SettingsWatcher watcher;
  return watcher;
}

}

std::optional<bool> prefers_dark() {
  const uint32_t scheme = settings()[Scheme];
  return scheme == NotTold ? std::nullopt : std::optional(scheme == Dark);
}

bool wants_high_contrast() {
  return settings()[Contrast] == 1;
}

bool reduces_motion() {
  return !settings()[Animations];
}

}
