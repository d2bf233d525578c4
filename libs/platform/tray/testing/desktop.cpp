#include "platform/tray/testing/desktop.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <thread>

#include <fmt/format.h>

#include "platform/capture/testing/daemon.h"
#include "platform/tray/bus_objects.h"

namespace tray::testing {

using Texts = std::vector<std::string>;

struct Services {
  capture::testing::Daemon daemon{"dbus-daemon --session --nofork --print-address"};
  const int is_announced = setenv("DBUS_SESSION_BUS_ADDRESS", daemon.read_line().c_str(), 1);

  std::mutex lock;
  std::string item;  // its name on the bus
  uint32_t count = 0;
  std::vector<Notification> notifications;  // an id is the place, counted from 1
  size_t heard_notifications = 0;

  // Each connection except the caller's has a thread.
  std::unique_ptr<sdbus::IConnection> caller = sdbus::createSessionBusConnection(), panel;
  std::unique_ptr<sdbus::IConnection> shell = sdbus::createSessionBusConnection(bus::Name(NOTIFIER));
  sdbus::Slot count_changes;
  std::unique_ptr<sdbus::IObject> watcher, notifier = sdbus::createObject(*shell, sdbus::ObjectPath(NOTIFIER_PATH));

  std::unique_ptr<sdbus::IProxy> of_item(const char* path) {
    const std::scoped_lock held(lock);
    return sdbus::createProxy(*caller, bus::Name(item), sdbus::ObjectPath(path));
  }
};

Desktop::Desktop() : services_(std::make_unique<Services>()) {
  Services& all = *services_;
  bus::Interface notifier(*all.notifier, NOTIFIER);
  notifier.method("GetCapabilities", [] { return Texts{"actions", "body", "body-markup"}; });
  notifier.method("Notify", [&all](std::string, uint32_t replaced, std::string, std::string title, std::string text,
                                   Texts actions, Properties, int32_t) {
    const std::scoped_lock held(all.lock);
    ++all.heard_notifications;
    if (!replaced) all.notifications.emplace_back();
    const auto id = replaced ? replaced : uint32_t(all.notifications.size());
    all.notifications.at(id -
                         1) = {.title = std::move(title), .text = std::move(text), .button = std::move(actions.at(1))};
    return id;
  });
  notifier.method("CloseNotification", [&all](uint32_t id) {
    const std::scoped_lock held(all.lock);
    all.notifications.at(id - 1) = {};
  });
  notifier.publish();
  const auto hear_count = [&all](auto&& update) {
    std::string program;
    Properties properties;
    update >> program >> properties;
    const std::scoped_lock held(all.lock);
    all.count = uint32_t(properties["count"].get<int64_t>());
  };
  all.count_changes = bus::match(*all.shell, fmt::format("type='signal',interface='{}'", LAUNCHER), hear_count);
  all.shell->enterEventLoopAsync();
}

Desktop::~Desktop() {
  stop_panel();
  services_->shell->leaveEventLoop();
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
}

void Desktop::start_panel(bool shows_icons) {
  Services& all = *services_;
  all.panel = sdbus::createSessionBusConnection();
  all.watcher = sdbus::createObject(*all.panel, sdbus::ObjectPath(WATCHER_PATH));
  bus::Interface watcher(*all.watcher, WATCHER);
  watcher.method("RegisterStatusNotifierItem", [&all](std::string name) {
    const std::scoped_lock held(all.lock);
    all.item = std::move(name);
  });
  watcher.property("IsStatusNotifierHostRegistered", [shows_icons] { return shows_icons; });
  watcher.publish();
  all.panel->requestName(bus::Name(WATCHER));
  all.panel->enterEventLoopAsync();
}

void Desktop::stop_panel() {
  if (!services_->panel) return;
  services_->panel->leaveEventLoop();
  services_->panel->releaseName(bus::Name(WATCHER));
  services_->watcher.reset();
  services_->panel.reset();
  services_->item.clear();
}

bool Desktop::has_icon() {
  const std::scoped_lock held(services_->lock);
  return !services_->item.empty();
}

Look Desktop::look() {
  using ToolTip = sdbus::Struct<std::string, Pixmaps, std::string, std::string>;
  const auto item = services_->of_item(ITEM_PATH);
  auto pixmap = item->getProperty("IconPixmap").onInterface(ITEM).get<Pixmaps>().at(0);
  std::vector<uint8_t>& bytes = pixmap.get<2>();
  for (auto pixel = bytes.begin(); pixel != bytes.end(); pixel += 4) std::rotate(pixel, pixel + 1, pixel + 4);
  const std::string description = item->getProperty("ToolTip").onInterface(ITEM).get<ToolTip>().get<3>();
  const std::scoped_lock held(services_->lock);
  return {{uint32_t(pixmap.get<0>()), bytes}, description, services_->count};
}

Menu Desktop::menu() {
  uint32_t revision = 0;
  MenuLayout root;
  const auto object = services_->of_item(MENU_PATH);
  object->callMethod("GetLayout").onInterface(MENU).withArguments(0, -1, Texts()).storeResultsTo(revision, root);
  Menu labels;
  for (const sdbus::Variant& child : root.get<2>()) {
    Properties properties = child.get<MenuLayout>().get<1>();
    labels.push_back(properties.contains("label") ? properties["label"].get<std::string>() : "");
  }
  return labels;
}

void Desktop::click_icon() {
  services_->of_item(ITEM_PATH)->callMethod("Activate").onInterface(ITEM).withArguments(0, 0);
}

void Desktop::choose(const std::string& label) {
  const Menu labels = menu();
  const auto id = int32_t(std::ranges::find(labels, label) - labels.begin() + 1);
  const auto object = services_->of_item(MENU_PATH);
  object->callMethod("Event").onInterface(MENU).withArguments(id, std::string("clicked"), sdbus::Variant(0), 0u);
}

std::vector<Notification> Desktop::notifications() {
  const std::scoped_lock held(services_->lock);
  return services_->notifications;
}

size_t Desktop::heard_notifications() {
  const std::scoped_lock held(services_->lock);
  return services_->heard_notifications;
}

void Desktop::click_notification(size_t place, std::chrono::milliseconds after) {
  std::this_thread::sleep_for(after);
  services_->notifier->emitSignal("ActionInvoked")
      .onInterface(NOTIFIER)
      .withArguments(uint32_t(place + 1), std::string("default"));
}

}
