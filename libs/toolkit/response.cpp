#include "toolkit/response.h"

#include <algorithm>

#include "toolkit/containers.h"
#include "toolkit/inside.h"
#include "toolkit/ui.h"
#include "toolkit/widget_details.h"

namespace toolkit {

namespace {

constexpr float TOOLTIP_GAP = 4;

// A tooltip appears once the pointer has rested on the widget, and stays as long as the pointer does. A press or any
// key ends it, since it might cover what opens then. Widgets below a menu or dialog have none.
bool tooltip_is_due(ContextState& state, const Response& response) {
  if (!response.hovered() || state.focus.is_below_trap(response.id)) return false;
  const bool stays = state.tooltip.widget == response.id && state.tooltip.pass + 2 >= state.pass;
  const auto& pointer = state.input.pointer;
  const bool is_typing = std::ranges::any_of(state.input.events, [](const Event& each) {
    const auto* key = std::get_if<event::KeyPress>(&each);
    return std::holds_alternative<event::Text>(each) || (key && key->pressed);
  });
  if (pointer.any_down() || pointer.any_pressed() || is_typing || (stays && state.tooltip.dismissed)) {
    state.tooltip = {response.id, state.pass, true};
    return false;
  }
  const double rested = state.input.time - state.input.pointer.still_since;
  if (!stays && rested < state.style->tooltip_delay) {
    state.context->request_redraw_after(state.style->tooltip_delay - rested);
    return false;
  }
  state.tooltip = {response.id, state.pass, false};
  return true;
}

// Shows it below the widget, or above if there is no room.
void show_tooltip(ContextState& state, Id widget, Rect beside, Body body) {
  const Id id = widget.with("tooltip");
  const Rect screen = state.input.screen_rect;
  const float height = state.context->area_rect(id).value_or(Rect{}).height();
  const bool below = beside.max.y + TOOLTIP_GAP + height <= screen.max.y;
  const Area area{
      .id = id,
      .order = Order::Tooltip,
      .pos = below ? Vec2{beside.min.x, beside.max.y + TOOLTIP_GAP} : Vec2{beside.min.x, beside.min.y - TOOLTIP_GAP},
      .pivot = below ? LEFT_TOP : LEFT_BOTTOM,
      .interactable = false,
      .constrain = true,
  };
  area.show(*state.context, [&](Ui& ui) {
    const Style& style = *state.style;
    const Frame frame{
        .inner = style.menu_margin,
        .corners = style.visuals.menu_corners,
        .fill = style.visuals.window_fill,
        .line = style.visuals.window_outline,
        .shadow = style.visuals.popup_shadow,
    };
    ui.set_max_width(style.tooltip_width);
    frame.show(ui, body);
  });
}

}

bool Response::hovered() const {
  return happened_ & HOVERED;
}

bool Response::contains_pointer() const {
  return happened_ & CONTAINS_POINTER;
}

bool Response::clicked(PointerButton button) const {
  return happened_ & (uint32_t(CLICKED) << int(button));
}

bool Response::clicked_within(PointerButton button) const {
  return happened_ & (uint32_t(CLICKED_WITHIN) << int(button));
}

bool Response::clicked_elsewhere() const {
  return happened_ & CLICKED_ELSEWHERE;
}

bool Response::double_clicked() const {
  return happened_ & DOUBLE_CLICKED;
}

bool Response::long_touched() const {
  return happened_ & LONG_TOUCHED;
}

bool Response::secondary_clicked() const {
  return clicked(PointerButton::Secondary) || long_touched();
}

bool Response::down() const {
  return happened_ & DOWN;
}

bool Response::drag_started() const {
  return happened_ & DRAG_STARTED;
}

bool Response::dragged() const {
  return happened_ & DRAGGED;
}

bool Response::drag_stopped() const {
  return happened_ & DRAG_STOPPED;
}

Vec2 Response::drag_delta() const {
  return drag_delta_;
}

std::optional<Vec2> Response::pointer_pos() const {
  return pointer_pos_;
}

bool Response::changed() const {
  return happened_ & CHANGED;
}

void Response::mark_changed() {
  happened_ |= CHANGED;
  if (WidgetRecord* record = state_ ? state_->now.find(id) : nullptr) record->happened |= CHANGED;
}

bool Response::has_focus() const {
  return state_ && state_->context->has_focus(id);
}

bool Response::gained_focus() const {
  return state_ && state_->focus.hears_gain(id);
}

bool Response::lost_focus() const {
  return state_ && state_->focus.hears_loss(id);
}

void Response::request_focus() const {
  if (state_) state_->focus.set(id);
}

Response Response::interact(Sense more) const {
  if (!state_) return *this;
  return state_->respond({.id = id, .layer = layer, .rect = rect, .clip = clip, .sense = more, .enabled = enabled});
}

const Response& Response::hand() const {
  return cursor(CursorShape::PointingHand);
}

const Response& Response::must_be_seen() const {
  if (WidgetRecord* record = state_ ? state_->now.find(id) : nullptr) {
    record->must_be_seen = true;
    record->keeps_place = SECONDS_TO_DECIDE;
  }
  return *this;
}

const Response& Response::keeps_place() const {
  if (WidgetRecord* record = state_ ? state_->now.find(id) : nullptr)
    record->keeps_place = SECONDS_TO_SEE + SECONDS_TO_REACT;
  return *this;
}

const Response& Response::cursor(CursorShape shape) const {
  if (hovered()) state_->output.cursor = shape;
  return *this;
}

const Response& Response::tooltip(std::string_view text) const {
  return tooltip([&](Ui& ui) { ui.label(text); });
}

const Response& Response::tooltip(Body body) const {
  if (state_ && tooltip_is_due(*state_, *this)) show_tooltip(*state_, id, rect, body);
  return *this;
}

const Response& Response::tooltip_at_pointer(Body body) const {
  if (!state_ || !tooltip_is_due(*state_, *this)) return *this;
  const Vec2 pointer = state_->input.pointer.latest_pos.value_or(rect.center());
  show_tooltip(*state_, id, Rect::around(pointer, {0, 24}), body);
  return *this;
}

const Response& Response::describe(WidgetNode::Kind kind, std::string_view label, std::string_view value) const {
  const bool is_radio = kind == WidgetNode::Radio;
  Id group = state_ && state_->group_layer == layer ? state_->group : Id{}, radios;
  if (WidgetRecord* record = state_ && (sense.click || is_radio) ? state_->now.find(id) : nullptr) {
    record->name = Id::of(label);
    if (is_radio && record->row != id) state_->now.add_radio(*record, value == "on");
    radios = record->radios;
  }
  if (!state_ || !state_->lists_widgets) return *this;
  auto& widgets = state_->output.widgets;
  std::shared_ptr<const WidgetDetails> details;
  std::string shown(value);
  if (!widgets.empty() && widgets.back().id == id) {  // described again: the caller knows a better name
    details = std::move(widgets.back().details);
    if (value.empty()) shown = std::move(widgets.back().value);
    widgets.pop_back();
  }
  if (!details && is_control(kind)) {
    if (auto words = std::exchange(state_->next_words, {}); !words.caption.empty())
      details = std::make_shared<WidgetDetails>(WidgetDetails{.words = std::move(words)});
  }
  // A group of radio buttons gets the name of the text before it.
  if (radios.value && details && !details->words.caption.empty()) {
    state_->called_radios = radios;
    widgets.push_back({.id = radios,
                       .kind = WidgetNode::Group,
                       .label = details->words.caption,
                       .rect = {rect.min, rect.min},
                       .layer = layer.id,
                       .group = group,
                       .details = std::exchange(details, {})});
  }
  if (radios.value && radios == state_->called_radios) group = radios;
  widgets.push_back({
      .id = id,
      .kind = kind,
      .label = std::string(label),
      .value = std::move(shown),
      .rect = rect,
      .layer = layer.id,
      .group = group,
      .enabled = enabled && (sense.click || sense.focusable || !is_control(kind)),
      .focused = has_focus(),
      .details = std::move(details),
  });
  state_->tell_place_in_list(widgets.back());
  return *this;
}

void Response::scroll_to_me(std::optional<Align> align) const {
  if (!state_) return;
  state_->scroll_target = {ScrollTarget{rect.min.x, rect.max.x, align}, ScrollTarget{rect.min.y, rect.max.y, align}};
}

Response Response::operator|(const Response& other) const {
  Response both = *this;
  both.rect = rect.united(other.rect);
  both.clip = clip.united(other.clip);
  // A click counts as elsewhere only if it is outside both.
  const uint32_t elsewhere = happened_ & other.happened_ & CLICKED_ELSEWHERE;
  both.happened_ = ((happened_ | other.happened_) & ~uint32_t(CLICKED_ELSEWHERE)) | elsewhere;
  both.drag_delta_ += other.drag_delta_;
  if (!both.pointer_pos_) both.pointer_pos_ = other.pointer_pos_;
  return both;
}

}
