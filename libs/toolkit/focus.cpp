#include "toolkit/focus.h"

#include <algorithm>

#include "toolkit/inside.h"

namespace toolkit {

namespace {

constexpr int FRAMES_UNTIL_MISSED = 2;  // a field asked for now may be drawn only in the next frame

}

void Focus::set(Id id) {
  if (id_ == id) return;
  if (id_.value && arrived_ != id_) left_.push_back(id_);
  std::erase(left_, id);
  arrived_ = id_ = id;
  frames_missing_ = 0;
  state_.redraws.ask(0);
}

bool Focus::hears_gain(Id id) {
  if (!id.value) return false;
  if (arrived_ == id) {
    told_gain_ = id;
    arrived_ = {};
  }
  return told_gain_ == id;
}

bool Focus::hears_loss(Id id) {
  if (std::ranges::find(told_loss_, id) != told_loss_.end()) return true;
  if (std::erase(left_, id) == 0) return false;
  told_loss_.push_back(id);
  return true;
}

// The press is used up, so that a dialog doesn't take the same Enter as its own.
bool Focus::takes_activation(const WidgetRecord& widget) {
  if (id_ != widget.id || !widget.enabled || !widget.sense.click || widget.takes_text) return false;
  return std::erase_if(state_.input.events, [](const Event& event) {
           const auto* press = std::get_if<event::KeyPress>(&event);
           return press && press->pressed && !press->repeat && (press->key == Key::Space || press->key == Key::Enter) &&
                  !press->modifiers.any();
         }) > 0;
}

void Focus::press_at(Vec2 pos) {
  const WidgetRecord* widget = state_.before.find(id_);
  if (widget && !widget->covers(state_.layers.inside(widget->layer, pos))) set({});
}

bool Focus::may_move_to(const WidgetRecord& widget) const {
  if (!widget.sense.focusable || !widget.enabled || !widget.placed) return false;
  // What a dialog covers is out of the keyboard's reach too.
  const LayerId top = state_.layers.touched_at(widget.rect.intersect(widget.clip).center());
  return top == widget.layer || top == PANEL_LAYER || !state_.layers.find(top)->rect.contains(widget.rect);
}

void Focus::move(bool backwards) {
  const auto& widgets = state_.now.widgets;
  const size_t count = widgets.size();
  const uint32_t place = state_.now.places.find(id_);
  size_t at = place != IdIndex::NONE ? place : backwards ? 0 : count - 1;
  for (size_t step = 0; step < count; ++step) {
    at = (at + (backwards ? count - 1 : 1)) % count;
    if (may_move_to(widgets[at])) return set(widgets[at].id);
  }
}

void Focus::end_pass(bool is_last_of_frame) {
  for (const Event& event : state_.input.events) {
    const auto* press = std::get_if<event::KeyPress>(&event);
    if (!press || !press->pressed || press->modifiers.ctrl || press->modifiers.alt) continue;
    if (press->key == Key::Tab && !state_.now.widgets.empty()) move(press->modifiers.shift);
    if (press->key == Key::Escape) set({});
  }

  told_gain_ = {};
  told_loss_.clear();
  std::erase_if(left_, [this](Id id) { return !state_.now.has(id); });
  if (!is_last_of_frame || !id_.value) return;
  frames_missing_ = state_.now.has(id_) ? 0 : frames_missing_ + 1;
  if (frames_missing_ >= FRAMES_UNTIL_MISSED) set({});
}

}
