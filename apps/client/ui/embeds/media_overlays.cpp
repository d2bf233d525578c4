/*
 * Draws what lies over media in messages: spoiler covers and the pill with the play and open
 * buttons. These functions keep no state and only report clicks, so the caller decides what to
 * uncover, play or open. Both spoiler covers share paint_spoiler_label, but one hides media behind
 * a preview while the other tints a card that is already there.
 */
#include "ui/embeds/media_overlays.h"

#include "media/media_addresses.h"
#include "style/fonts.h"
#include "ui/embeds/player_icons.h"
#include "ui/rich_text/spoilers.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui::embeds {

void paint_spoiler_label(Painter& painter, const Rect& hidden, bool hovered) {
  const std::string_view label = i18n::translate("SPOILER");
  const FontSpec font = fonts::bold(15);
  // The padding leaves 12 units on the left and right and 8 above and below. Half the height as
  // the radius makes the ends round.
  const Vec2 size = caption_size(painter, label, font) + Vec2{24, 16};
  painter.rect(Rect::around(hidden.center(), size), CornerRadii::same(size.y / 2), palette::black(hovered ? 230 : 153));
  painter.text(hidden.center(), CENTER, label, font, palette::WHITE);
}

// Reserves its own place in the layout; the other overload takes a place the caller has already
// made, as the gallery does for its tiles.
bool draw_spoiler_cover(Ui& ui, Vec2 size, std::string_view address) {
  return draw_spoiler_cover(ui, ui.allocate(size, Sense::clicks()), CornerRadii::same(8), address);
}

bool draw_spoiler_cover(Ui& ui, const Response& cover, const CornerRadii& corners, std::string_view address) {
  constexpr std::string_view SERVICE = "discordapp.";  // only its own hosts make previews
  cover.hand().describe(WidgetNode::Button, i18n::translate("SPOILER"));
  // The plain colour goes first, so the place is covered even while there is no preview to paint.
  // It is the unlit shade here, and hovering shows in the label alone.
  ui.painter().rect(cover.rect, corners, rich_text::cover_colour(false));
  if (address.contains(SERVICE) && ui.is_visible(cover.rect))
    Image{.uri = media::spoiler_preview_url(address), .corners = corners}.paint(ui, cover.rect);
  paint_spoiler_label(ui.painter(), cover.rect, is_lit(cover));
  return cover.clicked();
}

bool draw_card_cover(Ui& ui, const Rect& card, float radius, Id id) {
  const Response cover = ui.interact(card, id, Sense::clicks());
  ui.painter().rect(card, CornerRadii::same(radius), rich_text::cover_colour(is_lit(cover)));
  paint_spoiler_label(ui.painter(), card, is_lit(cover));
  return cover.hand().describe(WidgetNode::Button, i18n::translate("SPOILER")).clicked();
}

OverlayButtons draw_media_overlay_buttons(Ui& ui, Vec2 center, Id id, OverlayButtons wanted) {
  constexpr float BUTTON = 24, MARGIN = 12, STEP = 26;
  // With nothing wanted, not even the empty pill is painted.
  if (!wanted.play && !wanted.open) return {};
  const Rect pill =
      Rect::around(center, {wanted.play && wanted.open ? OVERLAY_PILL.x : OVERLAY_PILL.y, OVERLAY_PILL.y});
  ui.painter().rect(pill, CornerRadii::same(pill.height() / 2), palette::black(153));
  const Shades ink{palette::WHITE.scaled(0.6f), palette::WHITE};
  // A single button fills 12 + 24 + 12 = 48 units, the pill's height, so that pill is a circle.
  Rect place = Rect::from_size(pill.min + Vec2{MARGIN, MARGIN}, {BUTTON, BUTTON});
  OverlayButtons clicked;
  if (wanted.play) {
    // Its glyph is empty because the play icon is painted by hand below, in the same two shades
    // that the other button gets through its look.
    const Response play = icon_button_at(ui, place, id.with("play"), "", {.tooltip = "Play", .fill = NO_FILL});
    paint_play_icon(ui.painter(), place.center(), BUTTON, is_lit(play) ? ink.lit : ink.rest);
    clicked.play = play.clicked();
    // Moves on only after a play button, so an open button on its own takes the first place. A
    // step of 26 leaves 2 units between the two.
    place = place.moved({STEP, 0});
  }
  const IconLook look{.glyph = 18, .tooltip = "Open in Browser", .fill = NO_FILL, .ink = ink};
  // The && skips the call when the button isn't wanted, so it is neither drawn nor clickable.
  clicked.open = wanted.open && icon_button_at(ui, place, id.with("open"), icons::OPEN_OUTSIDE, look).clicked();
  return clicked;
}

}
