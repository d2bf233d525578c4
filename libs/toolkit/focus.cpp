#include "toolkit/focus.h"

#include <algorithm>
#include <utility>

#include "toolkit/inside.h"
#include "toolkit/keyboard.h"
#include "toolkit/row_order.h"

namespace toolkit {

namespace {

constexpr int FRAMES_UNTIL_MISSED = 2;  // a field that just got the focus may be drawn only in the next frame
constexpr size_t MOST_EARLIER_OWNERS = 8;
constexpr float RING_WIDTH = 2, RING_RADIUS = 6;

// Keys that only matter to a text field while nothing has the keyboard.
bool corrects_text(const Event& event) {
  constexpr Key KEYS[]{Key::Backspace, Key::Delete,    Key::ArrowLeft, Key::ArrowRight,
                       Key::ArrowUp,   Key::ArrowDown, Key::Home,      Key::End};
  constexpr Key WITH_CTRL[]{Key::A, Key::Y, Key::Z};
  const auto* press = std::get_if<event::KeyPress>(&event);
  if (!press || !press->pressed || press->modifiers.alt) return false;
  return std::ranges::count(KEYS, press->key) || (press->modifiers.ctrl && std::ranges::count(WITH_CTRL, press->key));
}

// Whether the user turns to something else. From then on, they mean what they see.
bool turns_elsewhere(const Event& event) {
  if (const auto* press = std::get_if<event::PointerPress>(&event)) return press->pressed;
  if (const auto* window = std::get_if<event::WindowFocus>(&event)) return window->focused;
  const auto* key = std::get_if<event::KeyPress>(&event);
  if (!key || !key->pressed) return std::holds_alternative<event::Activate>(event);
  return key->key == Key::Tab || ((key->modifiers.ctrl || key->modifiers.alt) && !corrects_text(event));
}

}

void Focus::set(Id id) {
  const Id before = id_;
  hold(id);
  if (!id_.value)
    forget_earlier_owners();
  else if (id_ != before)
    note_earlier_owner(before);
}

void Focus::end() {
  const Gap left{.after = id_, .layer = layer_of(id_).value_or(LayerId{})};
  set({});
  if (left.after.value) gap_ = left;
}

void Focus::hold(Id id) {
  if (id.value) gap_.reset();
  if (id_ == id) return;
  if (is_below_trap(id)) {
    traps_.back().returns_to = id;
    return;
  }
  if (id_.value && arrived_ != id_) left_.push_back(id_);
  std::erase(left_, id);
  arrived_ = id_ = id;
  frames_missing_ = 0;
  is_written_in_ = took_focus_ = false;
  note_place_in_list();
  state_.redraws.ask(0);
}

void Focus::forget_earlier_owners() {
  earlier_owners_.clear();
  left_by_press_ = {};
}

void Focus::keep_from_returning() {
  forget_earlier_owners();
  for (Trap& trap : traps_) trap.returns_to = {};
}

void Focus::note_earlier_owner(Id id) {
  std::erase(earlier_owners_, id);
  if (id.value) earlier_owners_.push_back(id);
  if (earlier_owners_.size() > MOST_EARLIER_OWNERS) earlier_owners_.erase(earlier_owners_.begin());
}

void Focus::leave(LayerId layer) {
  const auto is_there = [&](Id id) { return layer_of(id) == layer; };
  std::erase_if(earlier_owners_, is_there);
  for (Trap& trap : traps_)
    if (is_there(trap.returns_to)) trap.returns_to = {};
  if (is_there(left_by_press_)) left_by_press_ = {};
  if (is_there(id_)) hold({});
}

void Focus::trap(LayerId layer) {
  if (const auto known = std::ranges::find(traps_, layer, &Trap::layer); known != traps_.end()) {
    known->pass = state_.pass;
    return;
  }
  traps_.push_back({.layer = layer, .returns_to = left_by_press_, .pass = state_.pass});
  // A field of the new layer may have been given the focus before it was ever drawn.
  if (const auto holder = layer_of(id_); holder && holder != layer) {
    traps_.back().returns_to = id_;
    hold({});
  }
}

bool Focus::is_trapped_in(LayerId layer) const {
  return std::ranges::find(traps_, layer, &Trap::layer) != traps_.end();
}

bool Focus::is_in_front(LayerId layer) const {
  return !traps_.empty() && traps_.back().layer == layer;
}

bool Focus::is_in_window() const {
  return std::ranges::any_of(traps_, [](const Trap& trap) { return trap.layer.order < Order::Foreground; });
}

const WidgetRecord* Focus::find(Id id) const {
  const WidgetRecord* widget = state_.now.find(id);
  return widget ? widget : state_.before.find(id);
}

std::optional<LayerId> Focus::layer_of(Id id) const {
  const WidgetRecord* widget = find(id);
  return widget ? std::optional(widget->layer) : std::nullopt;
}

bool Focus::is_below_trap(Id id) const {
  const auto layer = traps_.empty() ? std::nullopt : layer_of(id);
  if (!layer) return false;
  for (const Layer* each : state_.layers.in_paint_order()) {
    if (each->id == traps_.back().layer) return false;
    if (each->id == *layer) return true;
  }
  return false;
}

bool Focus::comes_back_to(Id id) const {
  return std::ranges::find(traps_, id, &Trap::returns_to) != traps_.end();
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

bool Focus::takes_menu_key(const WidgetRecord& widget) {
  if (id_ != widget.id || !widget.enabled) return false;
  return std::erase_if(state_.input.events, [](const Event& event) {
           const auto* press = std::get_if<event::KeyPress>(&event);
           return press && press->pressed && press->key == Key::F10 && press->modifiers.shift && !press->modifiers.ctrl;
         }) > 0;
}

bool Focus::waits() const {
  return is_written_in_ && !state_.now.has(id_);
}

bool Focus::has_gone() const {
  return frames_missing_ >= FRAMES_UNTIL_MISSED;
}

void Focus::follow_user() {
  const bool has_waited = has_gone();
  ends_writing_ = false;
  std::erase_if(state_.input.events, [&](const Event& event) {
    const auto* key = std::get_if<event::KeyPress>(&event);
    const bool may_close = key && key->pressed && (key->key == Key::Enter || key->key == Key::Escape);
    const bool turns = turns_elsewhere(event);
    const bool ends = turns || (may_close && !has_waited);
    if (ends) is_written_in_ = false;
    ends_writing_ |= ends;
    if (!turns || !has_waited) return false;
    set({});
    return key && key->key == Key::Tab;  // this Tab should go to the view's main field, not past it
  });
}

// Words typed where there is no text field, as in a menu, are still words: neither their spaces nor the Enter after
// them were meant for a button. A single letter doesn't count.
void Focus::end_lost_words() {
  const WidgetRecord* holder = state_.before.find(id_);
  if (holder && holder->takes_text) lost_letters_ = 0;
  std::erase_if(state_.input.events, [&](const Event& event) {
    const auto* press = std::get_if<event::KeyPress>(&event);
    if (std::holds_alternative<event::PointerPress>(event)) lost_letters_ = 0;
    if (!press || !press->pressed) return false;
    const bool is_in_words = lost_letters_ > 1 || has_gone();
    const bool writes =
        press->key == Key::Space || press->key == Key::Backspace || (press->key >= Key::Comma && press->key <= Key::Z);
    const bool goes_on = writes && !press->modifiers.ctrl && !press->modifiers.alt;
    if (!goes_on) lost_letters_ = 0;
    return is_in_words && (press->key == Key::Space || press->key == Key::Enter);
  });
}

// If a field has just been given the focus, it may still get them.
void Focus::count_lost_letters() {
  const WidgetRecord* holder = state_.now.find(id_);
  const bool are_lost = holder ? !holder->takes_text : !id_.value;
  for (const Event& event : state_.input.events) {
    if (holder && holder->takes_text && !ends_writing_)
      is_written_in_ |= writes_text(event) || std::holds_alternative<event::Paste>(event);
    if (const auto* text = std::get_if<event::Text>(&event); text && text->text != " ")
      lost_letters_ = are_lost ? lost_letters_ + text->text.size() : 0;
  }
}

// Consumes the press, so that a dialog doesn't take the same Enter.
bool Focus::takes_activation(const WidgetRecord& widget) {
  if (id_ != widget.id || !widget.enabled || !widget.sense.click || widget.takes_text) return false;
  return std::erase_if(state_.input.events, [](const Event& event) {
           const auto* press = std::get_if<event::KeyPress>(&event);
           return press && press->pressed && !press->repeat && (press->key == Key::Space || press->key == Key::Enter) &&
                  !press->modifiers.any();
         }) > 0;
}

bool Focus::takes_scroll_into_view(Id id) {
  return moved_to_ == id && std::exchange(moved_to_, {}) == id_;
}

void Focus::press_at(Vec2 pos) {
  gap_ = find_gap_at(pos);
  const WidgetRecord* widget = state_.before.find(id_);
  if (!widget || widget->covers(pos)) return;
  set({});
  // A widget that was scrolled out of sight doesn't get the focus back, since the page would jump there.
  if (widget->rect.intersect(widget->clip).positive()) left_by_press_ = widget->id;
}

bool Focus::may_move_to(const WidgetRecord& widget) const {
  if (!widget.sense.focusable || !widget.enabled || !widget.placed || is_below_trap(widget.id)) return false;
  if (!traps_.empty()) return true;
  // The keyboard doesn't reach what a popout covers, either.
  const LayerId top = state_.layers.touched_at(widget.rect.intersect(widget.clip).center());
  return top == widget.layer || top == PANEL_LAYER || !state_.layers.find(top)->rect.contains(widget.rect);
}

// In a group of radio buttons, Tab stops at the chosen one.
Id Focus::stop_of_tab(const WidgetRecord& widget) const {
  const auto chosen = std::ranges::find_if(state_.now.widgets, [&](const WidgetRecord& each) {
    return each.is_chosen && each.radios == widget.radios && may_move_to(each);
  });
  return chosen == state_.now.widgets.end() ? widget.id : chosen->id;
}

void Focus::move(bool backwards, Id within) {
  if (const WidgetRecord* row = gap_ ? state_.now.find(gap_->row) : nullptr; row && may_move_to(*row))
    return move_to(row->id);
  const std::vector<size_t> order = state_.now.in_reading_order();
  const size_t count = order.size();
  const auto turn_of = [&](size_t place) { return size_t(std::ranges::find(order, place) - order.begin()); };
  const uint32_t place = state_.now.places.find(id_);
  const Id radios = place == IdIndex::NONE ? Id{} : state_.now.widgets[place].radios;
  size_t at = backwards ? 0 : count - 1;
  if (place != IdIndex::NONE)
    at = turn_of(place);
  else if (gap_)
    at = (turn_of_gap(order) + (backwards ? 0 : count - 1)) % count;
  for (size_t step = 0; step < count; ++step) {
    at = (at + (backwards ? count - 1 : 1)) % count;
    const WidgetRecord& widget = state_.now.widgets[order[at]];
    const bool is_meant =
        within.value ? widget.layer.id == within || widget.radios == within : !radios.value || widget.radios != radios;
    if (!is_meant || !may_move_to(widget)) continue;
    const Id stop = within.value ? widget.id : stop_of_tab(widget);
    if (!widget.list.value) return move_to(stop);
    if (widget.list != place_in_list_.list) {
      const Id row = row_to_enter(state_.now, widget.list, state_.store.get_or(widget.list, LeftRow{}));
      return move_to(row.value ? row : widget.id);
    }
    if (widget.row == place_in_list_.row) return move_to(stop);
  }
}

Focus::Gap Focus::find_gap() const {
  const PassRecord& last = state_.second_pass ? state_.picture_before : state_.before;
  Gap gap{.place = place_};
  const uint32_t place = last.places.find(id_);
  if (place == IdIndex::NONE) return gap;
  gap.layer = last.widgets[place].layer;
  for (const size_t each : last.in_reading_order()) {
    if (each == place) break;
    const WidgetRecord& widget = last.widgets[each];
    if (widget.layer == gap.layer && widget.placed && widget.sense.focusable) gap.after = widget.id;
  }
  return gap;
}

// After a press beside all controls, Tab goes on behind those above or left of it in the same scroll area.
Focus::Gap Focus::find_gap_at(Vec2 pos) const {
  const PassRecord& last = state_.before;
  const LayerId layer = last.touched_at(pos);
  std::vector<const WidgetRecord*> controls;
  for (const size_t place : last.in_reading_order()) {
    const WidgetRecord& widget = last.widgets[place];
    if (widget.layer == layer && widget.placed && widget.sense.focusable) controls.push_back(&widget);
  }
  const auto size = [](const Rect& rect) { return rect.width() * rect.height(); };
  Rect view = Rect::everything();
  for (const WidgetRecord* each : controls)
    if (each->clip.contains(pos) && size(each->clip) < size(view)) view = each->clip;
  const auto is_in_view = [&](const WidgetRecord* each) { return each->clip == view; };
  const auto is_before = [&](const WidgetRecord* each) {
    const Rect& rect = each->rect;
    return is_in_view(each) && (rect.max.y <= pos.y || (rect.min.y <= pos.y && rect.min.x <= pos.x));
  };
  auto next = std::find_if(controls.rbegin(), controls.rend(), is_before).base();
  if (next == controls.begin()) next = std::ranges::find_if(controls, is_in_view);

  const WidgetRecord* thing = last.thing_at(pos);
  return {.after = next == controls.begin() ? Id{} : next[-1]->id,
          .layer = layer,
          .place = next == controls.end() ? 0 : uint32_t(*next - last.widgets.data()),
          .row = thing ? thing->row : Id{}};
}

// If the control before the gap has also gone, a dialog shows another step, and Tab begins at its top.
size_t Focus::turn_of_gap(const std::vector<size_t>& order) const {
  const auto& widgets = state_.now.widgets;
  const auto turn = [&](auto is_meant) {
    return size_t(std::ranges::find_if(order, [&](size_t place) { return is_meant(widgets[place]); }) - order.begin());
  };
  const size_t before = turn([&](const WidgetRecord& each) { return each.id == gap_->after && each.sense.focusable; });
  if (before < order.size()) return (before + 1) % order.size();
  if (gap_->layer == PANEL_LAYER && gap_->place < order.size())
    return turn([&](const WidgetRecord& each) { return &each == &widgets[gap_->place]; });
  return turn([&](const WidgetRecord& each) { return each.layer == gap_->layer; }) % order.size();
}

void Focus::move_to(Id id) {
  moved_to_ = id;
  hold(id);
}

// A field in a row uses these keys itself, and so does an open list of choices.
void Focus::take_row_keys() {
  const WidgetRecord* holder = state_.before.find(id_);
  if (holder && holder->list.value && !holder->takes_text && !state_.popup.id.value)
    std::erase_if(state_.input.events, [this, holder](const Event& event) {
      const auto* press = std::get_if<event::KeyPress>(&event);
      if (!press || !press->pressed || press->modifiers.any() || !is_row_key(press->key)) return false;
      if (holder->radios.value && (press->key == Key::ArrowUp || press->key == Key::ArrowDown)) return false;
      row_keys_.push_back(press->key);
      return true;
    });
  looks_for_rows_ = !row_keys_.empty() || state_.input.key_pressed(Key::Tab);
}

// Whether words were typed that the widget with the keyboard can't use.
bool Focus::has_stray_words() const {
  const WidgetRecord* holder = find(id_);
  if (id_.value && (!holder || holder->takes_text)) return false;
  const auto first = std::ranges::find_if(state_.input.events, [&](const Event& event) {
    return writes_text(event) || std::holds_alternative<event::Paste>(event) || (!holder && corrects_text(event));
  });
  if (first == state_.input.events.end()) return false;
  const auto* text = std::get_if<event::Text>(&*first);
  return !text || text->text != " " || !holder || !holder->sense.click;  // that presses a button
}

// A selection in a field without the keyboard isn't visible, so typed text must not replace it.
void Focus::write_in(Id field) {
  if (auto& selection = state_.store.get_or_insert<TextEditState>(field).selection)
    selection->anchor = selection->cursor;
  moved_to_ = field;
  set(field);
  state_.held_keys.go_on_in(field);
}

void Focus::return_words(LayerId layer) {
  const WidgetRecord* left = id_.value ? nullptr : state_.before.find(left_by_press_);
  if (left && left->layer == layer && left->takes_text && !is_below_trap(left->id) && has_stray_words())
    write_in(left->id);
}

void Focus::pass_on_words(LayerId layer, Id clicked) {
  return_words(layer);
  const WidgetRecord* holder = state_.before.find(id_.value ? id_ : clicked);
  if (!holder || holder->layer != layer || holder->list.value || !has_stray_words()) return;
  const std::vector<size_t> order = state_.before.in_reading_order();
  const auto here = std::ranges::find(order, size_t(holder - state_.before.widgets.data()));
  const auto is_field = [&](size_t place) {
    const WidgetRecord& widget = state_.before.widgets[place];
    return widget.takes_text && widget.layer == layer && may_move_to(widget) &&
           widget.rect.intersect(widget.clip).positive();
  };
  if (const auto next = std::find_if(here, order.end(), is_field); next != order.end())
    return write_in(state_.before.widgets[*next].id);
  const auto last = std::find_if(std::make_reverse_iterator(here), order.rend(), is_field);
  if (last != order.rend()) write_in(state_.before.widgets[*last].id);
}

void Focus::take_words(Id field, const Rect& part) {
  if (state_.popup.id.value || is_below_trap(field) || !has_stray_words()) return;
  const auto layer = layer_of(field);
  if (layer && *layer != PANEL_LAYER && !is_trapped_in(*layer)) return;  // a window that isn't in use
  const WidgetRecord* holder = find(id_);
  if (holder ? part.contains(holder->rect.center()) : part == Rect::everything()) write_in(field);
}

void Focus::walk_rows() {
  for (const Key key : std::exchange(row_keys_, {}))
    if (const WidgetRecord* from = state_.now.find(id_))
      if (const Id row = row_after(state_.now, *from, key); row.value && row != from->row) move_to(row);
  looks_for_rows_ = false;
}

void Focus::note_place_in_list() {
  place_in_list_ = {};
  const WidgetRecord* widget = find(id_);
  if (!widget || !widget->list.value) return;
  const WidgetRecord* row = find(widget->row);
  place_in_list_ = {widget->list, widget->row, (row ? row : widget)->rect.min, widget->takes_text};
  state_.store.get_or_insert<LeftRow>(widget->list) = {widget->row};
}

Id Focus::take_earlier_owner() {
  while (!earlier_owners_.empty()) {
    const WidgetRecord* owner = state_.now.find(earlier_owners_.back());
    earlier_owners_.pop_back();
    if (owner && may_move_to(*owner)) return owner->id;
  }
  return {};
}

// What had the focus is gone. A button passes it to its row, a row to the one that took its place, and a form to
// whatever opened it.
void Focus::lose() {
  const Gap gap = new_gap_ ? *new_gap_ : find_gap();
  const PlaceInList was = std::exchange(place_in_list_, {});
  Id heir = was.writes ? Id{} : state_.now.find(was.row) ? was.row : row_nearest_to(state_.now, was.list, was.at);
  if (!heir.value) heir = take_earlier_owner();
  move_to(heir);
  if (!heir.value) gap_ = gap;
}

void Focus::release_traps() {
  for (size_t i = traps_.size(); i-- > 0;) {
    if (traps_[i].pass == state_.pass) continue;
    const Trap ended = traps_[i];
    traps_.erase(traps_.begin() + i);
    // If a menu has opened a dialog, the dialog gives the focus back in its place.
    if (i < traps_.size()) {
      if (!state_.now.has(traps_[i].returns_to)) traps_[i].returns_to = ended.returns_to;
    } else if (!id_.value || (state_.before.has(id_) && !state_.now.has(id_) && !is_written_in_)) {
      hold(ended.returns_to);
    } else {
      note_earlier_owner(ended.returns_to);
    }
  }
  // When the widget asked for the focus, it wasn't drawn yet, so its layer was unknown.
  if (is_below_trap(id_)) {
    traps_.back().returns_to = id_;
    hold(take_earlier_owner());
  }
}

// The focus ring is around the widget, or inside it if there is no room. Text fields paint their own.
void Focus::paint_ring() const {
  const WidgetRecord* widget = state_.now.find(id_);
  if (!widget || widget->takes_text || !widget->enabled) return;
  const Rect room = widget->clip.intersect(state_.input.screen_rect);
  const Rect ring = widget->rect.grown(RING_WIDTH).intersect(room).grown(-RING_WIDTH);
  if (!ring.positive()) return;
  Painter(state_, widget->layer, room)
      .rect(ring, CornerRadii::same(RING_RADIUS), {}, {RING_WIDTH, state_.style->visuals.hyperlink});
}

// What had the keyboard disappeared in this very pass, so nothing heard what was typed. Whatever has the keyboard next
// gets it.
void Focus::pass_on_unheard_words(Id had) {
  const WidgetRecord* holder = state_.before.find(had);
  if (state_.now.has(had) || !(had.value || id_.value) || (holder && holder->hides_text)) return;
  state_.held_words.take(state_.input, holder && holder->takes_text);
}

void Focus::end_pass(bool is_last_of_frame) {
  const Id had = id_;
  count_lost_letters();
  release_traps();
  pass_on_unheard_words(had);
  paint_ring();
  walk_rows();
  for (const Event& event : state_.input.events) {
    const auto* press = std::get_if<event::KeyPress>(&event);
    if (!press || !press->pressed || press->modifiers.ctrl || press->modifiers.alt) continue;
    if (press->key == Key::Tab && !state_.now.widgets.empty()) move(press->modifiers.shift);
    const bool back = press->key == Key::ArrowUp || press->key == Key::ArrowLeft;
    const WidgetRecord* holder = state_.now.find(id_);
    if (holder && holder->radios.value && (back || press->key == Key::ArrowDown || press->key == Key::ArrowRight))
      move(back, holder->radios);
    if (press->key == Key::Escape) end();
  }

  told_gain_ = {};
  told_loss_.clear();
  std::erase_if(left_, [this](Id id) { return !state_.now.has(id); });
  if (!is_last_of_frame || !id_.value) return;
  const uint32_t place = state_.now.places.find(id_);
  if (place == IdIndex::NONE) {
    if (++frames_missing_ == 1) new_gap_ = find_gap();
    if (frames_missing_ <= FRAMES_UNTIL_MISSED) state_.redraws.ask(0);
    if (!has_gone()) return;
    return is_written_in_ ? state_.held_words.events.clear() : lose();
  }
  frames_missing_ = 0;
  new_gap_.reset();
  // After a click on a spoiler's cover, only its text is left, which can't have the focus.
  const bool takes_focus = state_.now.widgets[place].sense.focusable;
  if (std::exchange(took_focus_, takes_focus) && !takes_focus) return lose();
  place_ = place;
  note_place_in_list();
}

}
