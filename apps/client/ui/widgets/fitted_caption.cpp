#include "ui/widgets/fitted_caption.h"

#include <algorithm>
#include <cmath>

#include "ui/widgets/emoji_text.h"

namespace ui {
namespace {

// Captions of one size that begin at the same place across are a list, and shrink together.
struct List {
  float shown = 0;   // as the last pass needed it
  float needed = 0;  // by the longest caption of this pass
  uint64_t pass = 0;
};

float size_in_list(Ui& ui, float x, float wanted, float own) {
  const Id id = Id::of("fitted_captions", ui.layer().id, wanted, std::round(x));
  if (own == wanted && !ui.data().has<List>(id)) return wanted;
  List& list = ui.data().get_or_insert<List>(id);
  if (const uint64_t pass = ui.ctx().frame_nr(); list.pass != pass)
    list = {list.pass + 1 == pass ? list.needed : wanted, wanted, pass};
  list.needed = std::min(list.needed, own);
  if (own < list.shown) ui.ctx().request_discard("a caption is longer than the others of its list");
  return std::min(list.shown, own);
}

}

Rect paint_fitted_caption(Ui& ui, Vec2 at, Align2 corner, std::string_view text, FontSpec font, Colour colour,
                          float room) {
  constexpr float SLACK = 0.5f;
  const auto fits = [&] { return caption_size(ui.painter(), text, font).x <= room + SLACK; };
  const float wanted = font.size, smallest = smallest_fitted_size(wanted);
  // In whole points, since each size has glyphs of its own in the atlas.
  while (!fits() && font.size - 1 >= smallest) --font.size;
  font.size = size_in_list(ui, at.x, wanted, font.size);
  return ui.painter().text(at, corner, fits() ? text : cut_to_width(ui, text, font, room), font, colour);
}

float smallest_fitted_size(float wanted) {
  constexpr float SHARE = 0.75f, SMALLEST = 10;
  return std::max(SMALLEST, wanted * SHARE);
}

}
