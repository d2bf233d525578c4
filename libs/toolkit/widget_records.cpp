#include "base/log.h"
#include "toolkit/inside.h"

namespace toolkit {

IdIndex::Slot& IdIndex::slot_of(Id id) {
  const size_t mask = slots_.size() - 1;
  size_t at = (id.value ^ id.value >> 32) & mask;
  while (slots_[at].round == round_ && slots_[at].id != id) at = (at + 1) & mask;
  return slots_[at];
}

void IdIndex::clear() {
  ++round_;
  used_ = 0;
}

uint32_t IdIndex::find(Id id) const {
  if (slots_.empty() || !id.value) return NONE;
  const Slot& slot = const_cast<IdIndex*>(this)->slot_of(id);
  return slot.round == round_ ? slot.place : NONE;
}

uint32_t& IdIndex::insert(Id id) {
  if (used_ * 2 >= slots_.size()) {
    const auto old = std::exchange(slots_, std::vector<Slot>(std::max<size_t>(1024, slots_.size() * 2)));
    for (const Slot& slot : old)
      if (slot.round == round_) slot_of(slot.id) = slot;
  }
  Slot& slot = slot_of(id);
  if (slot.round != round_) {
    slot = {id, NONE, round_};
    ++used_;
  }
  return slot.place;
}

WidgetRecord* PassRecord::find(Id id) {
  const uint32_t place = places.find(id);
  return place == IdIndex::NONE || !widgets[place].placed ? nullptr : &widgets[place];
}

void PassRecord::clear() {
  widgets.clear();
  places.clear();
}

void ContextState::warn_of_double(const WidgetRecord& widget) {
  if (!warned_doubles.insert(widget.id.value).second) return;
  log::warn("toolkit", "two widgets have the id {:x}: at {}, {} and elsewhere", widget.id.value, widget.rect.min.x,
            widget.rect.min.y);
}

void ContextState::keep_place(Id id, LayerId layer) {
  uint32_t& place = now.places.insert(id);
  if (place != IdIndex::NONE) return;
  place = uint32_t(now.widgets.size());
  now.widgets.push_back({.id = id, .layer = layer});
}

Response ContextState::respond(const WidgetRecord& widget) {
  uint32_t& place = now.places.insert(widget.id);
  if (place == IdIndex::NONE) {
    place = uint32_t(now.widgets.size());
    now.widgets.push_back(widget);
  }
  WidgetRecord& record = now.widgets[place];
  if (record.placed && record.rect != widget.rect) warn_of_double(widget);
  record.layer = widget.layer;
  record.rect = widget.rect;
  record.clip = widget.clip;
  record.enabled = widget.enabled;
  record.takes_text |= widget.takes_text;
  record.sense.click |= widget.sense.click;
  record.sense.drag |= widget.sense.drag;
  record.sense.focusable |= widget.sense.focusable;
  record.placed = true;

  record.drag_delta = {};
  const uint32_t stays = record.happened & (CHANGED | CLICKED);
  record.happened = record.enabled ? stays | pointer_answer(record) : 0;
  if (activated_by_key(record)) record.happened |= CLICKED;
  return answer(record);
}

Response ContextState::answer(const WidgetRecord& record) {
  Response response;
  response.id = record.id;
  response.layer = record.layer;
  response.rect = record.rect;
  response.clip = record.clip;
  response.sense = record.sense;
  response.enabled = record.enabled;
  response.state_ = this;
  response.happened_ = record.happened;
  response.drag_delta_ = record.drag_delta;
  response.pointer_pos_ = record.pointer_pos;
  return response;
}

}
