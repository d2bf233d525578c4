#include <algorithm>

#include "toolkit/inside.h"

// Which widget the keyboard talks to.
namespace toolkit {

namespace {

constexpr int FRAMES_UNTIL_MISSED = 2;  // a field asked for now may be drawn only in the next frame

bool takes_focus(ContextState& state, const WidgetRecord& widget) {
  if (!widget.sense.focusable || !widget.enabled || !widget.placed) return false;
  // What a dialog covers is out of the keyboard's reach too.
  const Vec2 middle = widget.rect.intersect(widget.clip).center();
  const Layer* area = state.layer_at(middle);
  return !area || area->id == widget.layer || !area->rect.contains(widget.rect);
}

void move_focus(ContextState& state, bool backwards) {
  auto& widgets = state.now.widgets;
  const size_t count = widgets.size();
  const uint32_t place = state.now.places.find(state.focus.id);
  size_t at = place != IdIndex::NONE ? place : backwards ? 0 : count - 1;
  for (size_t step = 0; step < count; ++step) {
    at = (at + (backwards ? count - 1 : 1)) % count;
    if (takes_focus(state, widgets[at])) return state.set_focus(widgets[at].id);
  }
}

// In a list of those who have not heard yet, and are told now.
bool tell(std::vector<Id>& untold, std::vector<Id>& told, Id id) {
  if (std::ranges::find(told, id) != told.end()) return true;
  if (std::erase(untold, id) == 0) return false;
  told.push_back(id);
  return true;
}

}

void ContextState::set_focus(Id id) {
  if (focus.id == id) return;
  if (focus.id.value && focus.arrived != focus.id) focus.left.push_back(focus.id);
  std::erase(focus.left, id);
  focus.arrived = focus.id = id;
  focus.frames_missing = 0;
  redraws.ask(0, std::source_location::current());
}

bool ContextState::hears_gain(Id id) {
  if (focus.arrived == id && id.value) {
    focus.gained = id;
    focus.arrived = {};
  }
  return focus.gained == id && id.value;
}

bool ContextState::hears_loss(Id id) {
  if (focus.left.empty() && focus.lost.empty()) return false;
  return tell(focus.left, focus.lost, id);
}

// The press is used up, so that a dialog doesn't take the same Enter as its own.
bool ContextState::activated_by_key(const WidgetRecord& widget) {
  if (focus.id != widget.id || !widget.enabled || !widget.sense.click || widget.takes_text) return false;
  return std::erase_if(input.events, [](const Event& event) {
           const auto* press = std::get_if<event::KeyPress>(&event);
           return press && press->pressed && !press->repeat && (press->key == Key::Space || press->key == Key::Enter) &&
                  !press->modifiers.any();
         }) > 0;
}

void ContextState::drop_focus_on_outside_press(Vec2 pos) {
  const WidgetRecord* widget = before.find(focus.id);
  if (!widget) return;
  const Vec2 inside = inside_layer(widget->layer, pos);
  if (!widget->rect.contains(inside) || !widget->clip.contains(inside)) set_focus({});
}

void ContextState::end_focus(bool last_pass) {
  for (const Event& event : input.events) {
    const auto* press = std::get_if<event::KeyPress>(&event);
    if (!press || !press->pressed || press->modifiers.ctrl || press->modifiers.alt) continue;
    if (press->key == Key::Tab && !now.widgets.empty()) move_focus(*this, press->modifiers.shift);
    if (press->key == Key::Escape) set_focus({});
  }

  focus.gained = {};
  focus.lost.clear();
  std::erase_if(focus.left, [this](Id id) { return now.places.find(id) == IdIndex::NONE; });
  if (!last_pass || !focus.id.value) return;
  focus.frames_missing = now.places.find(focus.id) == IdIndex::NONE ? focus.frames_missing + 1 : 0;
  if (focus.frames_missing >= FRAMES_UNTIL_MISSED) set_focus({});
}

}
