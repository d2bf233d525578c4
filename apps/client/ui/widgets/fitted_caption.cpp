#include "ui/widgets/fitted_caption.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "ui/widgets/emoji_text.h"

namespace ui {
namespace {

// Captions of one size that begin at the same x form a list, and shrink together.
struct List {
  float wanted = 0;
  float shown = wanted;   // the size that the last pass needed
  float needed = wanted;  // the size that this pass's longest caption needs
};

// All lists of one column. A subordinate caption, which is meant to be smaller, never becomes larger than the others.
struct Column {
  std::vector<List> lists;
  uint64_t pass = 0;

  void begin(uint64_t now) {
    if (pass == now) return;
    for (List& list : lists) list = {list.wanted, pass + 1 == now ? list.needed : list.wanted};
    pass = now;
  }
  List& list_of(float wanted) {
    const auto found = std::ranges::find(lists, wanted, &List::wanted);
    return found == lists.end() ? lists.emplace_back(wanted) : *found;
  }
};

float size_in_list(Ui& ui, Id id, float wanted, float own) {
  if (own == wanted && !ui.data().has<Column>(id)) return wanted;
  Column& column = ui.data().get_or_insert<Column>(id);
  column.begin(ui.ctx().frame_nr());
  List& own_list = column.list_of(wanted);
  own_list.needed = std::min(own_list.needed, own);
  if (own < own_list.shown) ui.ctx().request_discard("a caption is longer than the others of its list");
  for (const List& list : column.lists)
    if (list.wanted >= wanted) own = std::min(own, list.shown);
  return own;
}

}

Rect paint_fitted_caption(Ui& ui, Vec2 at, Align2 corner, std::string_view text, FontSpec font, Colour colour,
                          float room, std::optional<Id> list) {
  constexpr float SLACK = 0.5f;
  const auto fits = [&] { return caption_size(ui.painter(), text, font).x <= room + SLACK; };
  const float wanted = font.size, smallest = smallest_fitted_size(wanted);
  // In whole points, since each size has glyphs of its own in the atlas.
  while (!fits() && font.size - 1 >= smallest) --font.size;
  const Id column = list.value_or(Id::of("fitted_captions", ui.layer().id, std::round(at.x)));
  font.size = size_in_list(ui, column, wanted, font.size);
  return ui.painter().text(at, corner, fits() ? text : cut_to_width(ui, text, font, room), font, colour);
}

float smallest_fitted_size(float wanted) {
  return std::min(wanted, 13.f);
}

}
