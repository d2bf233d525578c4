#include "toolkit/rows.h"

#include "toolkit/region.h"

namespace toolkit {

Rows::Rows(Ui& ui, const List& list)
    : Group(ui, WidgetNode::List, list.name, list.id),
      ui_(ui),
      list_{list.id, ui.layer(), list.current, list.is_history},
      outer_(std::exchange(ui.region().state.rows, this)),
      length_(list.length) {
  ui.region().state.now.lists.push_back(list_);
}

Rows::~Rows() {
  ContextState& state = ui_.region().state;
  state.rows = outer_;
  if (state.lists_widgets && !list_.is_history) add_details(ui_.ctx(), list_.id, {.length = std::max(count_, length_)});
}

bool Rows::leaves_out(Id row, const Rect& place) {
  if (ui_.is_visible(place) || holds_focus(ui_.ctx(), row)) return false;
  start(row, place);
  if (ui_.region().state.focus.looks_for_rows()) ui_.interact(place, row, {.focusable = true});
  return true;
}

bool Rows::asks_for_all() const {
  const ContextState& state = ui_.region().state;
  return state.focus.looks_for_rows() || state.focus.list() == list_.id || (state.lists_widgets && !list_.is_history);
}

void Rows::begin_row(Id row) {
  start(row, Rect::everything());
}

void Rows::start(Id row, const Rect& room) {
  row_ = row;
  room_ = room;
  ++count_;
  if (row != list_.current) return;
  const Id current_before = std::exchange(ui_.data().get_or_insert<Id>(list_.id), row);
  if (current_before != row && !ui_.is_visible(room)) ui_.scroll_to(room, Align::Center);  // opened outside the list
}

void Rows::take(WidgetRecord& widget) {
  if (widget.list.value || widget.layer != list_.layer) return;
  if (!room_.contains(widget.rect.center())) start(widget.id, widget.rect);
  widget.list = list_.id;
  widget.row = row_;
}

void ContextState::tell_place_in_list(WidgetNode& node) const {
  if (!rows || rows->row_ != node.id) return;
  node.selected = rows->list_.current == node.id;
  if (rows->list_.is_history) return;
  WidgetDetails details = node.details ? *node.details : WidgetDetails{};
  details.place_in_list = rows->count_;
  node.details = std::make_shared<const WidgetDetails>(std::move(details));
}

bool holds_focus(const Context& ctx, Id row) {
  const Focus& focus = state_of(ctx).focus;
  return row.value && (focus.id() == row || focus.row() == row);
}

}
