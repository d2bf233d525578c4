/*
 * Compares two pictures of the window and emits the AT-SPI signals that lead a listener from the
 * old one to the new. Comparison first pairs the nodes that stayed, in two tables that map places
 * both ways, and each later step reads them. Structure goes out first, then properties and states,
 * with the focus last among the states. Nodes that vanished wait in program.gone, which lasts from
 * one comparison to the next, before they are declared defunct.
 */
#include "platform/screen_reader/changes.h"

#include <algorithm>
#include <bit>

#include "base/text/characters.h"

namespace screen_reader {
namespace {

constexpr char OBJECT_EVENT[] = "org.a11y.atspi.Event.Object", WINDOW_EVENT[] = "org.a11y.atspi.Event.Window";

// `detail`, `first` and `second` fill the "sii" with which each of these signals begins; their
// meaning depends on the event.
struct Event {
  const char* name;
  std::string detail{};
  int first = 0, second = 0;
};

class Comparison {
 public:
  Comparison(sd_bus* bus, Program& program, const Picture& before)
      : bus_(bus), program_(program), before_(before), after_(program.picture) {
    match();
  }

  void tell() {
    // Removals go first, so that a node with a new parent or role is withdrawn before it is added
    // again under the same id.
    tell_removed();
    tell_added();
    tell_moved();
    tell_window();
    for (uint32_t place = 0; place < after_.tree().nodes.size(); ++place)
      if (const auto old = old_place_[place]) tell_properties(*old, place);
    tell_states();
    tell_gone(std::chrono::seconds(1));
  }

 private:
  static constexpr uint32_t GONE = ~0u;

  // Finds the nodes that are the same in both pictures. A node with another parent or role counts as removed and added.
  void match() {
    new_place_.assign(before_.tree().nodes.size(), GONE);
    old_place_.assign(after_.tree().nodes.size(), {});
    for (uint32_t place = 0; place < after_.tree().nodes.size(); ++place) {
      const Node& node = after_.node(place);
      const auto old = before_.find(node.id);
      if (!old || before_.node(*old).role != node.role) continue;
      // Relies on parents standing before their children, so that the parent is already paired or
      // not. An unpaired parent is unequal to any place, which makes its whole subtree count as
      // new.
      if (place > 0 && old_place_[node.parent] != before_.node(*old).parent) continue;
      old_place_[place] = old;
      new_place_[*old] = place;
    }
  }

  // The last 0 is the length of the empty a{sv} that ends the signal.
  void emit(const char* interface, const std::string& path, const Event& event, const char* type, auto... value) {
    sd_bus_emit_signal(bus_, path.c_str(), interface, event.name, "siiva{sv}", event.detail.c_str(), event.first,
                       event.second, type, value..., 0);
  }

  void emit_for_child(const char* what, const std::string& parent, int index, uint64_t child) {
    emit(OBJECT_EVENT, parent, {"ChildrenChanged", what, index}, "(so)", program_.address.c_str(),
         path_of(child).c_str());
  }

  std::string parent_path(const Picture& picture, uint32_t place) const {
    // The window's own node has no parent in the tree and hangs below the application's root
    // object.
    return place == 0 ? ROOT_PATH : path_of(picture.node(picture.node(place).parent).id);
  }

  void tell_removed() {
    for (uint32_t place = 0; place < new_place_.size(); ++place) {
      if (new_place_[place] != GONE) continue;
      const Node& node = before_.node(place);
      // Only the top of a removed subtree is reported to its parent: a dialog that goes with its
      // three buttons gives one event.
      if (place == 0 || new_place_[node.parent] != GONE)
        emit_for_child("remove", parent_path(before_, place), before_.index_in_parent(place), node.id);
      // If the id lives on elsewhere, its old object must be defunct before tell_added() announces
      // the new one. Otherwise the node can wait.
      if (after_.find(node.id))
        tell_defunct(node.id);
      else
        program_.gone.push_back({node.id, steady_clock::now()});
    }
  }

  void tell_defunct(uint64_t id) {
    sd_bus_emit_signal(bus_, CACHE_PATH, CACHE, "RemoveAccessible", "(so)", program_.address.c_str(),
                       path_of(id).c_str());
  }

  // Declares defunct what has been gone for at least `since`; zero means all of them. Ids that are
  // back are dropped from the list without a signal.
  void tell_gone(std::chrono::seconds since) {
    std::erase_if(program_.gone, [&](const Program::Gone& gone) {
      const bool is_due = steady_clock::now() - gone.since >= since, is_back = after_.find(gone.id).has_value();
      if (is_due && !is_back) tell_defunct(gone.id);
      return is_due || is_back;
    });
  }

  // As with removals, just the top of each new subtree is announced.
  void tell_added() {
    for (uint32_t place = 0; place < old_place_.size(); ++place)
      if (!old_place_[place] && (place == 0 || old_place_[after_.node(place).parent]))
        emit_for_child("add", parent_path(after_, place), after_.index_in_parent(place), after_.node(place).id);
  }

  // If nodes that stayed are in another order, listeners get all of them again.
  void tell_moved() {
    for (uint32_t parent = 0; parent < old_place_.size(); ++parent) {
      if (!old_place_[parent]) continue;
      std::vector<uint32_t> stayed;
      for (const uint32_t child : after_.children(parent))
        if (old_place_[child]) stayed.push_back(child);
      // Old places that read 3, 1, 2 mean a new order, and all three are removed and added. With
      // 1, 3 a sibling merely vanished, and nothing is sent.
      if (std::ranges::is_sorted(stayed, {}, [&](uint32_t child) { return *old_place_[child]; })) continue;
      const std::string path = path_of(after_.node(parent).id);
      for (const uint32_t child : stayed) emit_for_child("remove", path, 0, after_.node(child).id);
      for (const uint32_t child : stayed)
        emit_for_child("add", path, after_.index_in_parent(child), after_.node(child).id);
    }
  }

  void tell_window() {
    const bool was_active = before_.tree().is_active, is_active = after_.tree().is_active;
    // An empty tree has no node 0 to take the name from.
    if (was_active == is_active || after_.tree().nodes.empty()) return;
    emit(WINDOW_EVENT, path_of(WINDOW), {is_active ? "Activate" : "Deactivate"}, "s",
         sendable(after_.node(0).name).c_str());
  }

  void tell_properties(uint32_t old_place, uint32_t place) {
    const Node &old = before_.node(old_place), &now = after_.node(place);
    const std::string path = path_of(now.id);
    if (old.name != now.name)
      emit(OBJECT_EVENT, path, {"PropertyChange", "accessible-name"}, "s", sendable(now.name).c_str());
    // For a node with a range, a change of description goes unreported; the value event below
    // speaks for it.
    if (old.description != now.description && !now.range)
      emit(OBJECT_EVENT, path, {"PropertyChange", "accessible-description"}, "s", sendable(now.description).c_str());
    if (now.range && old.range != now.range)
      emit(OBJECT_EVENT, path, {"PropertyChange", "accessible-value"}, "d", now.range->value);
    // If the caret moved as the field got the focus, a reader would announce that and leave out the field's name.
    const bool gets_focus = now.is_focused && !old.is_focused;
    if (old.text && now.text && old.text != now.text && !gets_focus) tell_text(path, *old.text, *now.text);
  }

  // Reduces the change to one deleted and one inserted piece between a common front and back. From
  // "cat" to "cart", the front is 2 bytes and the back 1, so nothing is deleted and "r" is
  // inserted at 2.
  void tell_text(const std::string& path, const FieldText& old, const FieldText& now) {
    const std::string_view before = old.content, after = now.content;
    const auto is_inside = [](std::string_view text, size_t at) {
      return at < text.size() && (uint8_t(text[at]) & 0xC0) == 0x80;
    };
    // The bytes may differ in the middle of a character: é and è share their first byte. The loop
    // below steps back to where the character begins.
    size_t front = size_t(std::ranges::mismatch(before, after).in1 - before.begin());
    while (front > 0 && (is_inside(before, front) || is_inside(after, front))) --front;
    size_t back = 0;
    // Keeps the back from overlapping the front. From "aa" to "aaa", the front takes 2 bytes and
    // leaves 0; otherwise both would claim the same letters and the lengths below would wrap
    // around.
    const size_t most = std::min(before.size(), after.size()) - front;
    while (back < most && before[before.size() - 1 - back] == after[after.size() - 1 - back]) ++back;
    while (back > 0 && is_inside(after, after.size() - back)) --back;

    // Listeners get positions and lengths as text::length() counts them, not in bytes.
    const auto at = int(text::length(after.substr(0, front)));
    const auto tell = [&](const char* what, std::string_view part) {
      if (!part.empty())
        emit(OBJECT_EVENT, path, {"TextChanged", what, at, int(text::length(part))}, "s", sendable(part).c_str());
    };
    tell("delete", before.substr(front, before.size() - back - front));
    tell("insert", after.substr(front, after.size() - back - front));
    if (old.caret != now.caret) emit(OBJECT_EVENT, path, {"TextCaretMoved", "", int(now.caret)}, "i", 0);
    const bool was_selected = old.anchor != old.caret, is_selected = now.anchor != now.caret;
    if ((was_selected || is_selected) && (old.anchor != now.anchor || old.caret != now.caret))
      emit(OBJECT_EVENT, path, {"TextSelectionChanged"}, "i", 0);
  }

  // Reports the focus last, so that readers say where it is now.
  void tell_states() {
    std::optional<uint32_t> focused;
    for (uint32_t place = 0; place < old_place_.size(); ++place) {
      const Node& node = after_.node(place);
      const std::string path = path_of(node.id);
      const auto old = old_place_[place];
      // New nodes otherwise send no states of their own, apart from the focus.
      if (!old && node.role == Role::Notice) emit_state(path, "showing", true);
      if (node.is_focused && !(old && before_.node(*old).is_focused)) focused = place;
      if (!old) continue;
      const uint64_t is = states_of(after_.tree(), place);
      // Visits the differing bits from the lowest up, clearing one each time. From 0011 to 0110,
      // bits 0 and 2 differ: bit 0 is reported as false, bit 2 as true.
      for (uint64_t changed = is ^ states_of(before_.tree(), *old); changed; changed &= changed - 1) {
        const int number = std::countr_zero(changed);
        const std::string_view name = state_name(number);
        // Losing the focus is reported here, gaining it only after the loop.
        if (name != "focused" || !node.is_focused) emit_state(path, name, is >> number & 1);
      }
    }
    if (!focused) return;
    // Outside a dialog, the nodes that wait become defunct before the focus event; within one,
    // they keep their second.
    if (!is_in_dialog(*focused)) tell_gone({});
    emit_state(path_of(after_.node(*focused).id), "focused", true);
  }

  // Readers compare the node that gets the focus with the last one. If that is already defunct, they begin a dialog
  // with the window's name.
  bool is_in_dialog(uint32_t place) const {
    while (place > 0 && after_.node(place).role != Role::Dialog) place = after_.node(place).parent;
    return place > 0;
  }

  void emit_state(const std::string& path, std::string_view name, bool holds) {
    emit(OBJECT_EVENT, path, {"StateChanged", std::string(name), holds}, "i", 0);
  }

  sd_bus* bus_;
  Program& program_;
  const Picture &before_, &after_;
  std::vector<uint32_t> new_place_;                 // by old place
  std::vector<std::optional<uint32_t>> old_place_;  // by new place
};

}

void tell_changes(sd_bus* bus, Program& program, const Picture& before) {
  Comparison(bus, program, before).tell();
}

}
