/*
 * Measures and draws the pills for a forum's tags, and paints the smaller chips that go on cards.
 * A pill's width comes from the same font, inset and emoji room as its drawing, so a caller can
 * lay out a row before anything is allocated. A pill changes no state: it returns its response,
 * and toggle_tag is there to alter the chosen list. Chips are paint alone; they allocate no space
 * and take no input.
 */
#include "ui/forum/tags.h"

#include <fmt/format.h>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"

namespace ui::forum {
namespace {

constexpr float PILL_INSET = 12;

std::optional<std::string> emoji_of(const ForumTag& tag) {
  return emoji_image_url(tag.emoji_id, tag.emoji_name, false);
}

FontSpec font_of(const PillLook& look) {
  return look.large ? fonts::plain(16) : fonts::medium(14);
}

// Room before the name: a picture 16 wide plus a gap of 6, or of 8 on a large pill. It is 0 when
// the tag has no emoji address, so the name then starts right at the inset.
float emoji_room(const ForumTag& tag, const PillLook& look) {
  return !emoji_of(tag) ? 0 : look.large ? 24 : 22;
}

// Returns its right edge.
float paint_chip(Ui& ui, Vec2 left_top, const ForumTag& tag, bool is_raised) {
  constexpr float HEIGHT = 24, INSET = 8;
  const palette::Palette& colours = palette::current();
  const FontSpec font = fonts::bold(12);
  const auto emoji = emoji_of(tag);
  // The picture is 14 wide and centred on x 15, so it covers 8 to 22 and the name starts at 26.
  // Without an emoji the name starts at 8.
  const float indent = INSET + (emoji ? 18 : 0);
  const Rect chip = Rect::from_size(left_top, {indent + text_width(ui, tag.name, font) + INSET, HEIGHT});
  const CornerRadii round = CornerRadii::same(HEIGHT / 2);
  if (is_raised) ui.painter().shadow(chip, round, {.offset = {0, 1}, .blur = 4, .colour = palette::black(60)});
  ui.painter().rect(chip, round, is_raised ? colours.bg_tertiary : palette::faint(31), {1, colours.border});
  if (emoji) paint_image_fit(ui, Rect::around(left_top + Vec2{15, HEIGHT / 2}, {14, 14}), *emoji);
  paint_line(ui, left_top + Vec2{indent, HEIGHT / 2}, tag.name, font, colours.header_primary);
  return chip.max.x;
}

}

float tag_pill_width(Ui& ui, const ForumTag& tag, const PillLook& look) {
  return text_width(ui, tag.name, font_of(look)) + 2 * PILL_INSET + emoji_room(tag, look);
}

Response tag_pill(Ui& ui, const ForumTag& tag, const PillLook& look) {
  const palette::Palette& colours = palette::current();
  const float height = look.large ? 40 : 32;
  // A disabled pill senses hovering alone, so it still takes its space and gives a response but
  // can't be clicked.
  const Response pill =
      ui.allocate({tag_pill_width(ui, tag, look), height}, look.enabled ? Sense::clicks() : Sense::hover());
  const Shades fill = look.selected ? Shades{colours.accent.scaled(38 / 255.f), colours.accent.scaled(82 / 255.f)}
                                    : Shades{palette::faint(31), palette::faint(51)};
  ui.painter().rect(pill.rect.grown(-1), CornerRadii::same(height / 2 - 1), fill.when(look.enabled && is_lit(pill)),
                    {1, look.selected ? colours.accent : palette::faint(41)});
  const Vec2 left{pill.rect.min.x + PILL_INSET, pill.rect.center().y};
  if (const auto emoji = emoji_of(tag)) paint_image_fit(ui, Rect::around(left + Vec2{8, 0}, {16, 16}), *emoji);
  paint_line(ui, left + Vec2{emoji_room(tag, look), 0}, tag.name, font_of(look),
             colours.header_primary.scaled(look.enabled ? 1 : 0.5f));
  if (look.enabled) pill.hand();
  return pill.describe(WidgetNode::Checkbox, tag.name, look.selected ? "on" : "off");
}

void toggle_tag(std::vector<Snowflake>& chosen, Snowflake tag) {
  // std::erase returns how many entries it removed. 0 means that the tag wasn't chosen, so it is
  // added at the end.
  if (std::erase(chosen, tag) == 0) chosen.push_back(tag);
}

void paint_tag_chips(Ui& ui, Vec2 at, std::span<const ForumTag* const> tags, bool is_raised) {
  constexpr size_t NAMED = 3;
  for (const ForumTag* tag : tags.first(std::min(tags.size(), NAMED))) at.x = paint_chip(ui, at, *tag, is_raised) + 8;
  // The count is painted as a tag that has just a name: five tags give three chips and then "+2".
  if (tags.size() > NAMED) paint_chip(ui, at, {.name = fmt::format("+{}", tags.size() - NAMED)}, is_raised);
}

}
