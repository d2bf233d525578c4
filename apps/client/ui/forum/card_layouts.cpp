/*
 * Paints a forum post as a card, either a list row or a gallery tile, into a rectangle that the
 * caller gives. The height functions and the painters use the same distances, so a change to one
 * needs the same change in the other. Both layouts are put together from the same small painters,
 * which mostly take a point on the middle of their line; some return the painted rectangle, so
 * that the next piece can start at its right edge.
 */
#include "ui/forum/card_layouts.h"

#include <algorithm>
#include <cmath>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/forum/tags.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"

namespace ui::forum {
namespace {

constexpr CornerRadii CARD_CORNERS = CornerRadii::same(12), INNER_CORNERS = CornerRadii::same(8);
constexpr float TAG_ROW = 32, GALLERY_INSET = 13;

Colour ink_of(const PostCard& card) {
  return card.unread ? palette::current().header_primary : palette::current().text_muted;
}

// Intersecting with the old clip keeps nested calls inside the outer one. A return within `paint`
// leaves only the lambda, so the old clip is put back in that case too.
void clipped_to(Ui& ui, const Rect& rect, FunctionRef<void()> paint) {
  const Rect before = ui.clip_rect();
  ui.set_clip_rect(before.intersect(rect));
  paint();
  ui.set_clip_rect(before);
}

// The post's title, after the icons for pinned and locked posts.
void paint_title(Ui& ui, Vec2 left, float right, const PostCard& card, float text_size, float mark_size,
                 float mark_room) {
  // Each icon that is set moves the start of the title by mark_room. In a list card two icons take
  // 48, and the title gets what is left up to `right`.
  for (const auto& [is_set, icon] : {std::pair{card.pinned, +icons::PIN}, {card.locked, +icons::PRIVATE_TEXT}}) {
    if (!is_set) continue;
    paint_icon(ui.painter(), left + Vec2{mark_size / 2, 0}, icon, mark_size, palette::current().interactive_normal);
    left.x += mark_room;
  }
  paint_line(ui, left, card.title, fonts::bold(text_size), ink_of(card), right - left.x);
}

void paint_deleted_notice(Ui& ui, Vec2 at, Align2 align) {
  ui.painter().text(at, align, i18n::translate("Original message was deleted"), fonts::plain(14),
                    palette::current().text_muted);
}

void paint_thumbnail(Ui& ui, const Rect& rect, const PostCard& card) {
  // This ground lies under the picture and shows wherever the picture doesn't cover it.
  ui.painter().rect(rect, INNER_CORNERS, palette::faint(31));
  paint_image_fit(ui, rect, card.thumbnail_url, INNER_CORNERS);
}

// `side`: the end of the chip that `at` gives.
Rect paint_reaction_chip(Ui& ui, Vec2 at, Align2 side, const Reaction& reaction) {
  const palette::Palette& colours = palette::current();
  const std::string count = reaction.count ? std::to_string(reaction.count) : "";
  // With a count the chip is 40 wider than the number, which starts at 33 and so leaves 7 after
  // it. Without one it is 32 wide, and the emoji, centred at 16, sits in the middle.
  const float width = reaction.count ? caption_size(ui.painter(), count, fonts::bold(14)).x + 40 : 32;
  // The contents are placed around at.y, so `side` has to be a vertically centred one.
  const Rect chip = Rect::anchored(at, {width, 28}, side);
  if (reaction.me)
    ui.painter().rect(chip, INNER_CORNERS, colours.accent.scaled(38 / 255.f), {1, colours.accent});
  else
    ui.painter().rect(chip, INNER_CORNERS, palette::faint(31));
  if (const auto picture = emoji_image_url(reaction.emoji.id, reaction.emoji.name, reaction.emoji.animated))
    Image{.uri = *picture}.paint(ui, Rect::around({chip.min.x + 16, at.y}, {20, 20}));
  ui.painter().text({chip.min.x + 33, at.y}, LEFT_CENTER, count, fonts::bold(14), colours.interactive_normal);
  return chip;
}

// Returns the number's rectangle without the bubble; callers that go on to the right need only its
// end.
Rect paint_reply_count(Ui& ui, Vec2 left, const PostCard& card) {
  const Colour ink = palette::current().text_normal;
  paint_icon(ui.painter(), left + Vec2{7, 1}, icons::BUBBLE, 14, ink);
  return ui.painter().text(left + Vec2{19, 0}, LEFT_CENTER, std::to_string(card.reply_count), fonts::medium(14), ink);
}

// The deleted notice replaces everything else. Without an author the line stays empty, even if
// there is a preview. The colon is added only when text follows it.
void paint_starter_line(Ui& ui, Vec2 left, float right, const PostCard& card) {
  if (card.is_starter_deleted) return paint_deleted_notice(ui, left, LEFT_CENTER);
  if (!card.author) return;
  const std::string name = std::string(card.author_name) + (card.preview.empty() ? "" : ":");
  left.x = paint_line(ui, left, name, fonts::bold(14), ink_of(card), right - left.x).max.x + 4;
  paint_line(ui, left, card.preview, fonts::medium(14), ink_of(card), right - left.x);
}

void paint_activity_line(Ui& ui, Vec2 left, const PostCard& card) {
  const palette::Palette& colours = palette::current();
  if (card.reaction) left.x = paint_reaction_chip(ui, left, LEFT_CENTER, *card.reaction).max.x + 12;
  left.x = paint_reply_count(ui, left, card).max.x + 8;
  left.x = ui.painter().text(left, LEFT_CENTER, "•", fonts::plain(16), colours.interactive_muted).max.x + 8;
  ui.painter().text(left, LEFT_CENTER, card.activity_text, fonts::plain(14), colours.text_normal);
}

void paint_author_line(Ui& ui, Vec2 left, float right, const PostCard& card) {
  const palette::Palette& colours = palette::current();
  if (card.author) {
    // Keeps room for the date: 22 before the name, 8 after it, and the date's own width. With 234
    // in all and a date 60 wide, the name gets 144, so a long name can't push the date out.
    const float room = right - left.x - 30 - caption_size(ui.painter(), card.created_text, fonts::plain(12)).x;
    paint_avatar(ui, Rect::around(left + Vec2{8, 0}, {16, 16}), *card.author);
    left.x =
        paint_line(ui, left + Vec2{22, 0}, card.author_name, fonts::bold(14), colours.header_primary, room).max.x + 8;
  }
  ui.painter().text(left, LEFT_CENTER, card.created_text, fonts::plain(12), colours.text_normal);
}

// Fades the text into the panel's colour, from `top` down.
void paint_fade(Painter& painter, const Rect& panel, float top, Colour fill) {
  // One unit inside the panel, so that the fade leaves the border visible.
  const Rect inside = panel.grown(-1);
  // The fill is solid from four fifths of the way down: with a top of 100 and a bottom of 200, the
  // fade ends at 180 and a plain rectangle covers the rest.
  const float full = std::lerp(top, inside.max.y, 0.8f);
  painter.mesh({.indices = {0, 1, 2, 0, 2, 3},
                .vertices = {{.pos = {inside.min.x, top}},
                             {.pos = {inside.max.x, top}},
                             {.pos = {inside.max.x, full}, .colour = fill},
                             {.pos = {inside.min.x, full}, .colour = fill}}});
  // The lower corners are 7, one less than the panel's 8, to match the inset of one.
  painter.rect({{inside.min.x, full}, inside.max}, {.sw = 7, .se = 7}, fill);
}

// The beginning of the post's text, in place of a picture.
void paint_text_panel(Ui& ui, const Rect& panel, const PostCard& card, Colour fill) {
  // The bottom margin is only 1, so the text runs on under the fade instead of stopping above it.
  const Rect page{panel.min + Vec2{12, 12}, panel.max - Vec2{12, 1}};
  ui.painter().rect(panel, INNER_CORNERS, fill, {1, palette::current().border});
  clipped_to(ui, page, [&] {
    if (card.is_starter_deleted) return paint_deleted_notice(ui, page.min, LEFT_TOP);
    const Text words = Text(card.preview).font(fonts::plain(14)).own_direction();
    ui.painter().galley(page.min, words.layout(ui, page.width()), ink_of(card));
  });
  // Tag chips are painted over the lower part, so with tags the fade starts halfway down. In a
  // panel 200 high it starts at 100 with tags and at 180 without.
  paint_fade(ui.painter(), panel, panel.max.y - panel.height() * (card.tags.empty() ? 0.1f : 0.5f), fill);
}

// Two thirds of the inner width, rounded up: a card 266 wide has 240 inside and gets 160. The
// lower bound of 1 keeps a very narrow card from giving a height of zero or less.
float media_height(float card_width) {
  return std::ceil(std::max(card_width - 2 * GALLERY_INSET, 1.f) * 2 / 3);
}

}

// The last line is centred at 13 + 66 = 79 and its chip is 28 high, so it ends at 93 and leaves 9
// of the 102 free. Tags add a row, for 134.
float list_card_height(bool has_tags) {
  return 102 + (has_tags ? TAG_ROW : 0);
}

void paint_list_card(Ui& ui, const Rect& rect, const PostCard& card, bool is_lit) {
  constexpr float INSET = 11, TOP = 13, THUMBNAIL = 72;
  const palette::Palette& colours = palette::current();
  const bool has_picture = !card.thumbnail_url.empty();
  // The text ends 12 before the thumbnail. In a card 600 wide that is at 600 - 11 - 84 = 505, or
  // at 589 without a picture.
  const float right = rect.max.x - INSET - (has_picture ? THUMBNAIL + 12 : 0);
  ui.painter().rect(rect, CARD_CORNERS, is_lit ? palette::faint(20) : Colour{},
                    {1, is_lit ? colours.interactive_muted : colours.border});
  if (has_picture)
    paint_thumbnail(ui, Rect::anchored({rect.max.x - INSET, rect.min.y + TOP}, {THUMBNAIL, THUMBNAIL}, RIGHT_TOP),
                    card);
  clipped_to(ui, {rect.min, {right, rect.max.y}}, [&] {
    Vec2 at = rect.min + Vec2{INSET, TOP};
    paint_tag_chips(ui, at, card.tags);
    // Moves all lines below by the same amount that list_card_height adds for tags.
    if (!card.tags.empty()) at.y += TAG_ROW;
    paint_title(ui, at + Vec2{0, 12}, right - 8, card, 20, 18, 24);
    paint_starter_line(ui, at + Vec2{0, 39}, right, card);
    paint_activity_line(ui, at + Vec2{0, 66}, card);
  });
}

// The 120 is 60 above the media for author and title, and 60 below for the replies and the
// reaction.
float gallery_card_height(float width) {
  return media_height(width) + 120;
}

void paint_gallery_card(Ui& ui, const Rect& rect, const PostCard& card, bool is_lit) {
  const palette::Palette& colours = palette::current();
  const Colour fill = colours.gradient ? Colour{} : colours.bg_secondary_alt;
  const float left = rect.min.x + GALLERY_INSET, right = rect.max.x - GALLERY_INSET;
  const Rect media{{left, rect.min.y + 60}, {right, rect.min.y + 60 + media_height(rect.width())}};
  ui.painter().rect(rect, CARD_CORNERS, fill, {1, colours.border});
  // Lies over the fill as a faint layer, and must be painted before the contents so as not to tint
  // them.
  if (is_lit) ui.painter().rect(rect, CARD_CORNERS, palette::faint(15));
  clipped_to(ui, rect.grown(-1), [&] {
    paint_author_line(ui, {left, rect.min.y + 21}, right, card);
    paint_title(ui, {left, rect.min.y + 44}, right, card, 16, 16, 20);
    if (card.thumbnail_url.empty()) {
      paint_text_panel(ui, media, card, fill);
      // Has to follow the text panel, whose fade would otherwise cover the chips.
      paint_tag_chips(ui, {left + 12, media.max.y - 32}, card.tags);
    } else {
      paint_thumbnail(ui, media, card);
      paint_tag_chips(ui, {left + 5, media.max.y - 22}, card.tags, true);
    }
    paint_reply_count(ui, {left + 1, media.max.y + 36}, card);
    if (card.reaction) paint_reaction_chip(ui, {right, media.max.y + 36}, RIGHT_CENTER, *card.reaction);
  });
}

}
