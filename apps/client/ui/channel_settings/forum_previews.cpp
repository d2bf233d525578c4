/*
 * Paints mock posts out of bars, outlines and icons; the chosen emoji is the one part that comes
 * from the settings. The draw functions allocate their space first and then paint at fixed offsets
 * from its corner. The gallery card and the list row share a signature, so that
 * draw_layout_preview can choose one of them and paint it twice.
 */
#include "ui/channel_settings/forum_previews.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/icons.h"

namespace ui::channel_settings {
namespace {

constexpr Colour PICTURE = palette::faint(31), WORDS = palette::faint(61);

void paint_bar(Painter& painter, Vec2 at, float width, Colour colour = WORDS) {
  painter.rect(Rect::from_size(at, {width, 8}), CornerRadii::same(4), colour);
}

void paint_outline(Painter& painter, const Rect& card, Colour colour = palette::faint(77)) {
  // The outline is drawn one unit inside the card, so its radius is 11 where the picture's corners
  // have 12.
  painter.rect(card.grown(-1), CornerRadii::same(11), {}, {1, colour});
}

void paint_gallery_card(Painter& painter, Vec2 at) {
  const Rect picture = Rect::from_size(at, {130, 83});
  painter.rect(picture, {.nw = 12, .ne = 12}, PICTURE);
  paint_icon(painter, picture.center(), icons::DOCUMENT, 24, palette::current().text_muted);
  paint_outline(painter, Rect::from_size(at, {130, LAYOUT_PREVIEW.y}));
  // The bars keep a margin of 12 on both sides of the card: 12 + 106 and 64 + 54 both end at 118
  // of 130.
  paint_bar(painter, at + Vec2{12, 99}, 106);
  paint_bar(painter, at + Vec2{12, 123}, 32);
  paint_bar(painter, at + Vec2{64, 123}, 54);
}

void paint_list_row(Painter& painter, Vec2 at) {
  paint_outline(painter, Rect::from_size(at, {LAYOUT_PREVIEW.x, 67}));
  paint_bar(painter, at + Vec2{12, 14}, 150);
  paint_bar(painter, at + Vec2{12, 30}, 110);
  paint_bar(painter, at + Vec2{12, 47}, 32);
  paint_bar(painter, at + Vec2{52, 47}, 54);
  // The picture is 12 from the row's top, right and bottom edges, as 12 + 43 + 12 = 67.
  painter.rect(Rect::from_size(at + Vec2{LAYOUT_PREVIEW.x - 55, 12}, {43, 43}), CornerRadii::same(8), PICTURE);
}

}

void draw_reaction_preview(Ui& ui, const EmojiChoice& reaction, float width) {
  const palette::Palette& colours = palette::current();
  Painter& painter = ui.painter();
  const Rect card = ui.allocate({width, 133}).rect;
  // The room for bars beside the picture: the width less margins of 13 on the left, between and on
  // the right, and the picture's 65. A card 240 wide leaves 136, which shortens the longer bars;
  // one 364 wide leaves 260, enough for their full lengths.
  const float words = width - 104;
  paint_outline(painter, card, colours.border);
  paint_bar(painter, card.min + Vec2{13, 13}, std::min(words, 257.f), PICTURE);
  paint_bar(painter, card.min + Vec2{13, 30}, std::min(0.8f * words, 205.f), PICTURE);
  paint_bar(painter, card.min + Vec2{13, 54}, std::min(words, 128.f), PICTURE);
  paint_bar(painter, card.min + Vec2{13, 70}, std::min(words, 154.f), PICTURE);
  painter.rect(Rect::from_size(card.min + Vec2{width - 78, 13}, {65, 65}), CornerRadii::same(8), PICTURE);

  const Rect chip = Rect::from_size(card.min + Vec2{13, 94}, {45, 26});
  const Vec2 left{chip.min.x, chip.center().y}, right{chip.max.x, left.y};
  painter.rect(chip, CornerRadii::same(8), colours.bg_secondary);
  // Without an emoji image, a plain icon takes the same spot, so the chip does not change its
  // shape.
  if (!paint_emoji_choice(ui, Rect::around(left + Vec2{14, 0}, {16, 16}), reaction))
    paint_icon(painter, left + Vec2{14, 0}, icons::EMOJI, 16, colours.text_muted);
  painter.text(left + Vec2{25, 0}, LEFT_CENTER, "17", fonts::bold(14), colours.text_muted);
  // Bars are 8 high and placed by their top, so 4 up centres them on the chip's middle line.
  paint_bar(painter, right + Vec2{8, -4}, 24, PICTURE);
  painter.circle(right + Vec2{42, 0}, 2, PICTURE);
  paint_bar(painter, right + Vec2{53, -4}, 24, PICTURE);
}

void draw_layout_preview(Ui& ui, bool is_gallery) {
  const Vec2 corner = ui.allocate(LAYOUT_PREVIEW).rect.min;
  const auto paint = is_gallery ? paint_gallery_card : paint_list_row;
  paint(ui.painter(), corner);
  // The second copy ends exactly at the edge of LAYOUT_PREVIEW: 142 + 130 = 272 across for cards,
  // 76 + 67 = 143 down for rows.
  paint(ui.painter(), corner + (is_gallery ? Vec2{142, 0} : Vec2{0, 76}));
}

}
