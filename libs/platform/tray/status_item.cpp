#include <algorithm>

#include <fmt/format.h>

#include "platform/product.h"
#include "platform/tray/bus_objects.h"

namespace tray {
namespace {

constexpr std::pair<const char*, const char*> FIXED_TEXTS[]{
    {"Category", "Communications"}, {"Id", product::PROGRAM}, {"Title", product::NAME},
    {"Status", "Active"},           {"IconName", ""},
};

Pixmaps pixmaps_of(const Icon& icon) {
  std::vector<uint8_t> argb = icon.rgba;
  for (auto pixel = argb.begin(); pixel != argb.end(); pixel += 4) std::rotate(pixel, pixel + 3, pixel + 4);
  return {sdbus::make_struct(int32_t(icon.side), int32_t(icon.side), std::move(argb))};
}

}

StatusItem::StatusItem(sdbus::IConnection& bus, Look look, Report report, std::atomic<bool>& is_shown)
    : look_(std::move(look)),
      report_(std::move(report)),
      is_shown_(is_shown),
      object_(sdbus::createObject(bus, ITEM_PATH)),
      watcher_(sdbus::createProxy(bus, WATCHER, WATCHER_PATH)) {
  publish();
  for (const char* signal : {"StatusNotifierHostRegistered", "StatusNotifierHostUnregistered"})
    watcher_->uponSignal(signal).onInterface(WATCHER).call([this] { ask_for_host(); });
  watcher_->finishRegistration();
  owner_changes_ = bus.addMatch(
      fmt::format("type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='{}'", WATCHER),
      [this](sdbus::Message& change) {
        std::string name, old_owner, new_owner;
        change >> name >> old_owner >> new_owner;
        is_shown_ = false;
        if (!new_owner.empty()) announce();
      });
  announce();
}

void StatusItem::set(Look look) {
  look_ = std::move(look);
  for (const char* signal : {"NewIcon", "NewToolTip"}) object_->emitSignal(signal).onInterface(ITEM);
  object_->emitSignal("Update").onInterface(LAUNCHER).withArguments(
      fmt::format("application://{}.desktop", product::PROGRAM),
      Properties{{"count", int64_t(look_.count)}, {"count-visible", look_.count > 0}});
}

void StatusItem::publish() {
  const auto property = [this](const char* name, auto getter) {
    object_->registerProperty(name).onInterface(ITEM).withGetter(std::move(getter));
  };
  for (const auto& [name, text] : FIXED_TEXTS) property(name, [text] { return std::string(text); });
  property("ItemIsMenu", [] { return false; });
  property("Menu", [] { return sdbus::ObjectPath(MENU_PATH); });
  property("IconPixmap", [this] { return pixmaps_of(look_.icon); });
  property("ToolTip", [this] {
    return sdbus::make_struct(std::string(), Pixmaps(), std::string(product::NAME), look_.description);
  });
  object_->registerMethod("Activate").onInterface(ITEM).implementedAs([this](int32_t, int32_t) {
    report_({Event::IconClicked});
  });
  for (const char* signal : {"NewIcon", "NewToolTip"}) object_->registerSignal(signal).onInterface(ITEM);
  object_->finishRegistration();
}

void StatusItem::announce() {
  watcher_->callMethodAsync("RegisterStatusNotifierItem")
      .onInterface(WATCHER)
      .withArguments(object_->getConnection().getUniqueName())
      .uponReplyInvoke([this](const sdbus::Error* error) {
        if (!error) ask_for_host();
      });
}

// The watcher only keeps the list of icons; a host is what shows them.
void StatusItem::ask_for_host() {
  watcher_->callMethodAsync("Get")
      .onInterface("org.freedesktop.DBus.Properties")
      .withArguments(std::string(WATCHER), std::string("IsStatusNotifierHostRegistered"))
      .uponReplyInvoke([this](const sdbus::Error* error, const sdbus::Variant& has_host) {
        is_shown_ = !error && has_host.containsValueOfType<bool>() && has_host.get<bool>();
      });
}

}
