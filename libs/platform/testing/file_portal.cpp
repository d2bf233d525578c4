#include "platform/testing/file_portal.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>

#include "platform/capture/testing/daemon.h"
#include "platform/portal.h"

namespace file_dialog::testing {

constexpr char CHOOSER[] = "org.freedesktop.portal.FileChooser", REQUEST[] = "org.freedesktop.portal.Request";

struct Desktop {
  capture::testing::Daemon daemon{"dbus-daemon --session --nofork --print-address"};
  const int is_announced = setenv("DBUS_SESSION_BUS_ADDRESS", daemon.read_line().c_str(), 1);

  const std::unique_ptr<sdbus::IConnection> bus = sdbus::createSessionBusConnection(bus::Name(portal::NAME));
  const std::unique_ptr<sdbus::IObject> object = sdbus::createObject(*bus, sdbus::ObjectPath(portal::PATH));
  std::mutex lock;
  std::vector<Portal::Shown> dialogs;
  std::vector<std::unique_ptr<sdbus::IObject>> requests;

  sdbus::ObjectPath show(const std::string& parent, const std::string& title, const portal::Options& options) {
    std::string sender = bus::caller(*object).substr(1);
    std::ranges::replace(sender, '.', '_');
    const sdbus::ObjectPath path(std::string(portal::PATH) + "/request/" + sender + "/" +
                                 options.at("handle_token").get<std::string>());
    const std::scoped_lock held(lock);
    bus::Interface request(*requests.emplace_back(sdbus::createObject(*bus, path)), REQUEST);
    request.method("Close", [this, number = dialogs.size()] {
      const std::scoped_lock held(lock);
      dialogs[number].is_closed = true;
    });
    request.publish();
    dialogs.push_back({title, parent});
    return path;
  }
};

Portal::Portal() : desktop_(std::make_unique<Desktop>()) {
  bus::Interface chooser(*desktop_->object, CHOOSER);
  for (const char* method : {"OpenFile", "SaveFile"})
    chooser.method(method, [desktop = desktop_.get()](const std::string& parent, const std::string& title,
                                                      const portal::Options& options) {
      return desktop->show(parent, title, options);
    });
  chooser.publish();
  desktop_->bus->enterEventLoopAsync();
}

Portal::~Portal() {
  desktop_->bus->leaveEventLoop();
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
}

std::vector<Portal::Shown> Portal::dialogs() {
  const std::scoped_lock held(desktop_->lock);
  return desktop_->dialogs;
}

void Portal::answer(size_t dialog, const std::filesystem::path& file) {
  // Unlocks before using the bus, which holds a lock of its own while it calls "Close".
  std::unique_lock held(desktop_->lock);
  sdbus::IObject& request = *desktop_->requests.at(dialog);
  held.unlock();
  request.emitSignal("Response")
      .onInterface(REQUEST)
      .withArguments(uint32_t(0), portal::Options{{"uris", sdbus::Variant(std::vector{"file://" + file.string()})}});
}

}
