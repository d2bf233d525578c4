#include "platform/sleep_lock.h"

#include <thread>

#include <pthread.h>

#include "base/log.h"
#include "platform/portal.h"
#include "platform/product.h"

namespace sleep_lock {
namespace {

// Each lock ends when its connection or file is closed.
struct Lock {
  std::unique_ptr<sdbus::IConnection> desktop;
  sdbus::UnixFd login_manager;
};

// KDE, XFCE and others have a power manager. If there is none, the portal is asked. It can't be asked first, since
// XFCE's portal says yes but does nothing.
void ask_power_manager(Lock& lock, const std::string& why) {
  auto bus = sdbus::createSessionBusConnection();
  sdbus::createProxy(*bus, bus::Name("org.freedesktop.PowerManagement"),
                     sdbus::ObjectPath("/org/freedesktop/PowerManagement/Inhibit"))
      ->callMethod("Inhibit")
      .onInterface("org.freedesktop.PowerManagement.Inhibit")
      .withArguments(std::string(product::NAME), why);
  lock.desktop = std::move(bus);
}

void ask_portal(Lock& lock, const std::string& why) {
  constexpr uint32_t SUSPEND = 4;
  auto bus = sdbus::createSessionBusConnection();
  portal::connect(*bus)
      ->callMethod("Inhibit")
      .onInterface("org.freedesktop.portal.Inhibit")
      .withArguments(std::string(), SUSPEND, portal::Options{{"reason", sdbus::Variant(why)}});
  lock.desktop = std::move(bus);
}

void ask_login_manager(Lock& lock, const std::string& why) {
  const auto bus = sdbus::createSystemBusConnection();
  sdbus::createProxy(*bus, bus::Name("org.freedesktop.login1"), sdbus::ObjectPath("/org/freedesktop/login1"))
      ->callMethod("Inhibit")
      .onInterface("org.freedesktop.login1.Manager")
      .withArguments("sleep", product::NAME, why, "block")
      .storeResultsTo(lock.login_manager);
}

}

std::shared_ptr<void> hold(std::string_view why) {
  const auto lock = std::make_shared<Lock>();
  // On a thread, since a portal that has to be started first may take seconds to answer.
  std::thread([lock, why = std::string(why)] {
    pthread_setname_np(pthread_self(), "talverno-awake");
    for (const auto ask : {ask_power_manager, ask_portal, ask_login_manager}) try {
        return ask(*lock, why);
      } catch (const sdbus::Error& error) {
        log::info("platform", "no lock against sleep: {}", error.getMessage());
      }
  }).detach();
  return lock;
}

}
