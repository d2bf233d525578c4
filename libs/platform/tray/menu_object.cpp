#include "platform/tray/bus_objects.h"

namespace tray {
namespace {

using Ids = std::vector<int32_t>;
using Names = std::vector<std::string>;

constexpr int32_t ROOT = 0;

// Doubles underscores, since a single one would mark the next letter as the item's key.
std::string as_label(std::string_view text) {
  std::string label;
  for (const char letter : text) label.append(letter == '_' ? 2 : 1, letter);
  return label;
}

}

MenuObject::MenuObject(sdbus::IConnection& bus, Menu items, Report report)
    : items_(std::move(items)),
      report_(std::move(report)),
      object_(sdbus::createObject(bus, sdbus::ObjectPath(MENU_PATH))) {
  bus::Interface menu(*object_, MENU);
  offer_layout(menu);
  offer_events(menu);
  menu.publish();
}

void MenuObject::set(Menu items) {
  items_ = std::move(items);
  object_->emitSignal("LayoutUpdated").onInterface(MENU).withArguments(++revision_, ROOT);
}

void MenuObject::offer_layout(bus::Interface& menu) {
  menu.property("Version", [] { return uint32_t(3); });
  menu.property("Status", [] { return std::string("normal"); });
  menu.signal<uint32_t, int32_t>("LayoutUpdated");
  menu.method("GetLayout", [this](int32_t id, int32_t, const Names&) { return std::tuple(revision_, layout(id)); });
  menu.method("GetGroupProperties", [this](Ids ids, const Names&) {
    const bool wants_all = ids.empty();
    for (int32_t id = ROOT; wants_all && id <= std::ssize(items_); ++id) ids.push_back(id);
    std::vector<sdbus::Struct<int32_t, Properties>> group;
    for (const int32_t id : ids) group.push_back(sdbus::make_struct(id, properties(id)));
    return group;
  });
}

void MenuObject::offer_events(bus::Interface& menu) {
  using MenuEvent = sdbus::Struct<int32_t, std::string, sdbus::Variant, uint32_t>;
  menu.method("Event",
              [this](int32_t id, const std::string& what, const sdbus::Variant&, uint32_t) { take_event(id, what); });
  menu.method("EventGroup", [this](const std::vector<MenuEvent>& events) {
    for (const MenuEvent& event : events) take_event(event.get<0>(), event.get<1>());
    return Ids();
  });
  menu.method("AboutToShow", [](int32_t) { return false; });
  menu.method("AboutToShowGroup", [](const Ids&) { return std::tuple<Ids, Ids>(); });
}

Properties MenuObject::properties(int32_t id) const {
  if (id == ROOT) return {{"children-display", sdbus::Variant(std::string("submenu"))}};
  if (id < ROOT || id > std::ssize(items_)) return {};
  const std::string& text = items_[size_t(id) - 1];
  if (text.empty()) return {{"type", sdbus::Variant(std::string("separator"))}};
  return {{"label", sdbus::Variant(as_label(text))}};
}

MenuLayout MenuObject::layout(int32_t id) const {
  std::vector<sdbus::Variant> children;
  for (int32_t child = 1; id == ROOT && child <= std::ssize(items_); ++child) children.emplace_back(layout(child));
  return sdbus::make_struct(id, properties(id), std::move(children));
}

void MenuObject::take_event(int32_t id, const std::string& what) const {
  if (what == "clicked" && properties(id).contains("label")) report_({Event::MenuItemChosen, uint64_t(id) - 1});
}

}
