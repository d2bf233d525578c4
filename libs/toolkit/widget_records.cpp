/*
 * Keeps the widgets of a pass in the order in which they were made, finds them by id and works out
 * which one is under a point and in which order they are read. IdIndex is a hash table from ids to
 * places in PassRecord::widgets. It is emptied by counting up a round, so a slot of an older round
 * is free. Places stay valid while the list grows, but pointers to records don't.
 */
#include "toolkit/widget_records.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "toolkit/layers.h"
#include "toolkit/widget_details.h"

namespace toolkit {
namespace {

constexpr size_t SMALLEST = 1024;

}

IdIndex::Slot& IdIndex::slot_of(Id id) {
  // The mask needs a power of two, which holds since the size starts at 1024 and is only doubled
  // or halved. The search ends because at least half of the slots are free.
  const size_t mask = slots_.size() - 1;
  size_t at = size_t(id.value * 0x9E3779B97F4A7C15 >> 32) & mask;
  while (slots_[at].round == round_ && slots_[at].id != id) at = (at + 1) & mask;
  return slots_[at];
}

// After a page with thousands of widgets, the table shrinks again, which saves memory and makes later searches faster.
void IdIndex::clear() {
  // Halves once per call: after 10,000 ids there are 32,768 slots, and pages of 300 bring them
  // down to 2,048 in four calls. There it stops, since 300 * 8 is more.
  if (slots_.size() > std::max(SMALLEST, used_ * 8)) slots_ = std::vector<Slot>(slots_.size() / 2);
  ++round_;
  used_ = 0;
}

uint32_t IdIndex::find(Id id) const {
  if (slots_.empty() || !id.value) return NONE;
  const Slot& slot = const_cast<IdIndex*>(this)->slot_of(id);
  return slot.round == round_ ? slot.place : NONE;
}

uint32_t& IdIndex::insert(Id id) {
  // Grows before the search, since the returned reference must point into the final table. With
  // 1,024 slots, this happens once 512 are used; an empty table gets its first slots here too.
  if (used_ * 2 >= slots_.size()) {
    const auto old = std::exchange(slots_, std::vector<Slot>(std::max(SMALLEST, slots_.size() * 2)));
    for (const Slot& slot : old)
      if (slot.round == round_) slot_of(slot.id) = slot;
  }
  Slot& slot = slot_of(id);
  if (slot.round != round_) {
    // The caller must replace NONE by a place, or the id will still count as missing.
    slot = {id, NONE, round_};
    ++used_;
  }
  return slot.place;
}

WidgetRecord* PassRecord::find(Id id) {
  const uint32_t place = places.find(id);
  // A record that only keeps its place in the order gives null here, though has() is true for it.
  return place == IdIndex::NONE || !widgets[place].placed ? nullptr : &widgets[place];
}

WidgetRecord& PassRecord::find_or_add(Id id, LayerId layer) {
  uint32_t& place = places.insert(id);
  if (place == IdIndex::NONE) {
    place = uint32_t(widgets.size());
    widgets.push_back({.id = id, .layer = layer});
  }
  return widgets[place];
}

// Radio buttons with no other widget between them are a group.
void PassRecord::add_radio(WidgetRecord& radio, bool is_chosen) {
  // A reverse iterator made from place 5 points to the widget at place 4, so the search starts
  // just before the radio button. It must already be in the list.
  const auto place = widgets.rend() - places.find(radio.id);
  const auto before = std::find_if(place, widgets.rend(), [&](const auto& each) { return each.layer == radio.layer; });
  // The nearest earlier widget of the same layer decides: a radio button passes its group on,
  // anything else starts a new one.
  radio.radios = before != widgets.rend() && before->radios.value ? before->radios : radio.id.with("radios");
  radio.is_chosen = is_chosen;
}

LayerId PassRecord::touched_at(Vec2 pos) const {
  const auto area = std::ranges::find_if(areas, [pos](const auto& each) { return each.second.contains(pos); });
  return area == areas.end() ? PANEL_LAYER : area->first;
}

const WidgetRecord* PassRecord::thing_at(Vec2 pos) const {
  const auto is_smaller = [](const WidgetRecord& one, const WidgetRecord& other) {
    return one.rect.width() * one.rect.height() <= other.rect.width() * other.rect.height();
  };
  const LayerId layer = touched_at(pos);
  const WidgetRecord* found = nullptr;
  for (const WidgetRecord& widget : widgets) {
    if (widget.layer != layer || !widget.covers(pos)) continue;
    // One that acts replaces whatever was found before, so the last of them wins. Others compete
    // by size only while none acts: a label above a button leaves the button found, but a label
    // within a larger row wins over the row.
    if (!found || widget.acts() || (!found->acts() && is_smaller(widget, *found))) found = &widget;
  }
  return found;
}

// The widgets of a region were made one after the other. Inner regions come first in `read_before`, so they are already
// in order when the outer one is moved as a whole.
std::vector<size_t> PassRecord::reading_order(size_t count, size_t PassPlace::* of) const {
  std::vector<size_t> order(count);
  std::iota(order.begin(), order.end(), 0);
  const auto at = [&](const PassPlace& place) { return order.begin() + ptrdiff_t(place.*of); };
  // With first 1, begin 3 and end 5, the order 0 1 2 3 4 becomes 0 3 4 1 2.
  for (const auto& [first, begin, end] : read_before) std::rotate(at(first), at(begin), at(end));
  return order;
}

// Also puts widgets in order that were placed without a layout.
std::vector<size_t> PassRecord::in_reading_order() const {
  std::vector<size_t> order = reading_order(widgets.size(), &PassPlace::widget);
  std::vector<size_t*> line;
  const auto end_line = [&line] {
    // Swaps the places in `order` through the pointers: widgets made from right to left as A, B, C
    // are read as C, B, A.
    for (size_t i = 0; i < line.size() / 2; ++i) std::swap(*line[i], *line[line.size() - 1 - i]);
    line.clear();
  };
  for (size_t& place : order) {
    const WidgetRecord& widget = widgets[place];
    // Skipped widgets stay where they are and don't end the line, so a label between two buttons
    // doesn't matter.
    if (!widget.placed || !widget.sense.focusable) continue;
    const WidgetRecord* last = line.empty() ? nullptr : &widgets[*line.back()];
    const bool goes_on =
        last && last->layer == widget.layer && last->row == widget.row && is_placed_backwards(last->rect, widget.rect);
    if (!goes_on) end_line();
    line.push_back(&place);
  }
  end_line();
  return order;
}

void PassRecord::clear() {
  // Must be measured before the list is emptied. Memory for up to four times the last pass is
  // kept, so that pages of changing length don't allocate again and again.
  const size_t most = std::max(SMALLEST, widgets.size() * 4);
  widgets.clear();
  if (widgets.capacity() > most) widgets.shrink_to_fit();
  places.clear();
  areas.clear();
  lists.clear();
  read_before.clear();
}

}
