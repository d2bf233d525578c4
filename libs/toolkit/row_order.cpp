#include "toolkit/row_order.h"

#include <algorithm>
#include <cmath>

namespace toolkit {

namespace {

constexpr Key ROW_KEYS[]{Key::ArrowUp, Key::ArrowDown, Key::Home, Key::End, Key::PageUp, Key::PageDown};
constexpr float PAGE = 0.9f;  // of the view

using RowsInOrder = std::vector<const WidgetRecord*>;

// Sorted by their places, since a row that is kept out of sight may have been made last.
RowsInOrder rows_of(const PassRecord& picture, Id list) {
  RowsInOrder rows;
  for (const WidgetRecord& widget : picture.widgets)
    if (widget.list == list && widget.row == widget.id && widget.placed && widget.enabled) rows.push_back(&widget);
  std::ranges::stable_sort(
      rows, {}, [](const WidgetRecord* row) { return std::pair(std::round(row->rect.min.y), row->rect.min.x); });
  return rows;
}

bool is_in_sight(const WidgetRecord* row) {
  const float seen = row->rect.intersect(row->clip).height();
  return seen > 0 && seen >= std::min(row->rect.height(), row->clip.height()) / 2;
}

}

bool is_row_key(Key key) {
  return std::ranges::find(ROW_KEYS, key) != std::end(ROW_KEYS);
}

Id row_after(const PassRecord& picture, const WidgetRecord& from, Key key) {
  const RowsInOrder rows = rows_of(picture, from.list);
  const auto row = std::ranges::find(rows, from.row, &WidgetRecord::id);
  if (row == rows.end()) return {};
  const auto last = rows.end() - 1;
  const float page = from.clip.height() * PAGE;
  const auto top = [](const WidgetRecord* each) { return each->rect.min.y; };
  const auto above = row == rows.begin() ? row : row - 1, below = row == last ? row : row + 1;
  switch (key) {
  case Key::ArrowUp:
    return (*above)->id;
  case Key::ArrowDown:
    return (*below)->id;
  case Key::Home:
    return rows.front()->id;
  case Key::End:
    return rows.back()->id;
  case Key::PageUp:
    return (*std::min(above, std::ranges::lower_bound(rows, top(*row) - page, {}, top)))->id;
  case Key::PageDown:
    return (*std::max(below, std::ranges::upper_bound(rows, top(*row) + page, {}, top) - 1))->id;
  default:
    return {};
  }
}

Id row_to_enter(const PassRecord& picture, Id id, LeftRow left) {
  const auto list = std::ranges::find(picture.lists, id, &ListRecord::id);
  const RowsInOrder rows = rows_of(picture, id);
  if (list == picture.lists.end() || rows.empty()) return {};
  if (list->is_history) {
    const auto last = std::find_if(rows.rbegin(), rows.rend(), is_in_sight);
    return (last == rows.rend() ? rows.back() : *last)->id;
  }
  for (const Id wanted : {list->current, left.row})
    if (std::ranges::find(rows, wanted, &WidgetRecord::id) != rows.end()) return wanted;
  const auto first = std::ranges::find_if(rows, is_in_sight);
  return (first == rows.end() ? rows.front() : *first)->id;
}

Id row_nearest_to(const PassRecord& picture, Id list, Vec2 place) {
  const RowsInOrder rows = rows_of(picture, list);
  const auto nearest = std::ranges::min_element(
      rows, {}, [place](const WidgetRecord* row) { return std::abs(row->rect.min.y - place.y); });
  return nearest == rows.end() ? Id{} : (*nearest)->id;
}

}
