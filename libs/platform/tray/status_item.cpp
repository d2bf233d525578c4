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
      object_(sdbus::createObject(bus, sdbus::ObjectPath(ITEM_PATH))),
      watcher_(sdbus::createProxy(bus, bus::Name(WATCHER), sdbus::ObjectPath(WATCHER_PATH))) {
  publish();
  for (const char* signal : {"StatusNotifierHostRegistered", "StatusNotifierHostUnregistered"})
    watcher_->uponSignal(signal).onInterface(WATCHER).call([this] { ask_for_host(); });
  bus::listen(*watcher_);
  owner_changes_ = bus::match(
      bus, fmt::format("type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='{}'", WATCHER),
      [this](auto&& change) {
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
      Properties{{"count", sdbus::Variant(int64_t(look_.count))}, {"count-visible", sdbus::Variant(look_.count > 0)}});
}

void StatusItem::publish() {
  bus::Interface item(*object_, ITEM);
  for (const auto& [name, text] : FIXED_TEXTS) item.property(name, [text] { return std::string(text); });
  item.property("ItemIsMenu", [] { return false; });
  item.property("Menu", [] { return sdbus::ObjectPath(MENU_PATH); });
  item.property("IconPixmap", [this] { return pixmaps_of(look_.icon); });
  item.property("ToolTip", [this] {
    return sdbus::make_struct(std::string(), Pixmaps(), std::string(product::NAME), look_.description);
  });
  item.method("Activate", [this](int32_t, int32_t) { report_({Event::IconClicked}); });
  for (const char* signal : {"NewIcon", "NewToolTip"}) item.signal(signal);
  item.publish();
}

void StatusItem::announce() {
  watcher_->callMethodAsync("RegisterStatusNotifierItem")
      .onInterface(WATCHER)
      .withArguments(std::string(object_->getConnection().getUniqueName()))
      .uponReplyInvoke([this](bus::Failure error) {
        if (!error) ask_for_host();
      });
}

// The watcher only keeps the list of icons. Whether they are shown depends on a host.
void StatusItem::ask_for_host() {
  watcher_->callMethodAsync("Get")
      .onInterface("org.freedesktop.DBus.Properties")
      .withArguments(std::string(WATCHER), std::string("IsStatusNotifierHostRegistered"))
      .uponReplyInvoke([this](bus::Failure error, const sdbus::Variant& has_host) {
        is_shown_ = !error && has_host.containsValueOfType<bool>() && has_host.get<bool>();
      });
}

}
