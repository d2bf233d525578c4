/*
 * Draws the box for a forum's guidelines, with a toolbar above it and the number of characters
 * left in its corner. Toolbar buttons and picked emoji change the text through a DraftField that
 * shares the box's id, and then return the focus to the box. Both run before the box is drawn, so
 * it shows their result at once. Positions and the limit count characters, not bytes, and an
 * insertion that would pass the limit is dropped whole.
 */
#include "ui/channel_settings/guidelines.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/channel_settings/emoji_choice.h"
#include "ui/channel_settings/fields.h"
#include "ui/rich_text/inline_tokens.h"
#include "ui/settings_frame/page.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::channel_settings {
namespace {

constexpr size_t LONGEST = 4096;
constexpr std::string_view QUOTE = "> ";
constexpr float BUTTON = 32;

struct Stroke {
  Vec2 from, to;
};

// A glyph is a letter, strokes around the button's middle, or both.
struct Format {
  // Serves as the tooltip and as part of the button's id, so no two formats may share one.
  const char* name;
  // Goes on both sides of the selection, except for QUOTE, which goes in front of lines.
  std::string_view marker;
  const char* letter = "";
  float letter_size = 0;
  std::initializer_list<Stroke> strokes{};
  const char* icon = "";
};
constexpr Format FORMATS[] = {
    {"Bold", "**", "B", 17},
    {.name = "Italic",
     .marker = "*",
     .strokes = {{{2.5f, -7}, {-2.5f, 7}}, {{-0.5f, -7}, {5.5f, -7}}, {{-5.5f, 7}, {0.5f, 7}}}},
    {"Underline", "__", "U", 15, {{{-6, 9}, {6, 9}}}},
    {"Strikethrough", "~~", "S", 16, {{{-7, 0.5f}, {7, 0.5f}}}},
    {"Quote", QUOTE, "“", 26},
    {.name = "Code",
     .marker = "`",
     .strokes = {{{-3, -5}, {-8, 0}}, {{-8, 0}, {-3, 5}}, {{3, -5}, {8, 0}}, {{8, 0}, {3, 5}}}},
    {.name = "Spoiler", .marker = "||", .icon = icons::SPOILER},
};

// Where the lines begin that the selection touches, in characters.
std::vector<size_t> line_starts(std::string_view text, size_t from, size_t to) {
  // Counts the characters taken so far in behind, so after a line break it is the position where
  // the next line starts. In "ab\ncd", a selection from 1 to 4 gives 0 and 3, and one from 4 to 5
  // gives 3 alone. The caller must keep to within the text's length.
  std::vector<size_t> starts{0};
  for (size_t behind = 1; behind <= to; ++behind) {
    if (text::take_character(text) != U'\n') continue;
    // This line starts at or before the selection, so the lines above it are not touched and their
    // starts go.
    if (behind <= from) starts.clear();
    starts.push_back(behind);
  }
  return starts;
}

void insert_emoji(DraftField field, const ReactionEmoji& emoji) {
  // A custom emoji is written as a token, such as <a:wave:42> if animated and <:wave:42> if not;
  // others are written as their own text.
  const std::string written =
      emoji.id ? fmt::format("<{}:{}:{}>", emoji.animated ? "a" : "", emoji.name, emoji.id->value) : emoji.name;
  if (text::length(field.text) + text::length(written) > LONGEST) return;
  // The emoji goes behind the selection, which keeps the selected text.
  const size_t end = std::max(field.selection().anchor, field.selection().cursor);
  field.replace(end, end, written);
  field.ctx.request_focus(field.id);
}

Response toolbar_button(Ui& ui, Vec2 corner, const char* name, const char* icon) {
  const IconLook look{.glyph = 20, .tooltip = name, .fill = Shades{.lit = palette::faint(41)}, .radius = 4};
  // The button is 28 wide within its cell of 32, which leaves a gap of 4 between neighbours.
  const Rect rect = Rect::from_size(corner, {BUTTON, BUTTON}).grown(-2);
  return icon_button_at(ui, rect, Id::of("guidelines_button", std::string_view(name)), icon, look);
}

void draw_toolbar(App& app, Ui& ui, DraftField field) {
  const palette::Palette& colours = palette::current();
  Painter& painter = ui.painter();
  const Rect strip = ui.allocate({ui.available_width(), BUTTON}).rect;
  painter.rect(strip, {.nw = 8, .ne = 8}, palette::faint(51));
  Vec2 corner = strip.min;
  for (const Format& format : FORMATS) {
    // Sets off the formats from Quote onwards with a thin line, for which the row moves on by 14.
    if (format.marker == QUOTE) {
      painter.rect(Rect::from_size(corner + Vec2{7, 8}, {1, 16}), {}, palette::faint(77));
      corner.x += 14;
    }
    const Response button = toolbar_button(ui, corner, format.name, format.icon);
    const Vec2 middle = button.rect.center();
    const Colour ink = is_lit(button) ? colours.header_primary : colours.interactive_normal;
    if (*format.letter) painter.text(middle, CENTER, format.letter, fonts::bold(format.letter_size), ink);
    for (const Stroke& stroke : format.strokes) painter.segment(middle + stroke.from, middle + stroke.to, {2, ink});
    if (button.clicked()) apply_format_marker(field, format.marker);
    corner.x += BUTTON;
  }
  // Placed from the right end of the strip, so it does not depend on how many formats there are.
  if (toolbar_button(ui, {strip.max.x - BUTTON, strip.min.y}, "Add Emoji", icons::EMOJI).clicked())
    pick_emoji(app, EmojiFor::Guidelines, strip.max + Vec2{8, 0});
}

}

void draw_guidelines(App& app, Ui& ui, std::string& text, bool takes_focus) {
  const palette::Palette& colours = palette::current();
  const DraftField field{ui.ctx(), Id::of("post_guidelines"), text};
  if (const auto picked = take_picked_emoji(app, EmojiFor::Guidelines)) insert_emoji(field, *picked);
  draw_toolbar(app, ui, field);

  // The background belongs under the text, but its size is known only once the box is placed. This
  // keeps a place in the paint order, which is filled further down.
  const size_t behind = ui.painter().reserve();
  const TextEdit edit{.text = text,
                      .name = i18n::translate("POST GUIDELINES"),
                      .id = field.id,
                      .multiline = true,
                      .rows = 6,
                      .width = ui.available_width(),
                      .font = fonts::plain(16),
                      .colour = colours.text_normal,
                      .hint = Text(i18n::translate(TOPIC_HINT)).colour(colours.text_muted),
                      .char_limit = LONGEST,
                      .margin = {16, 16, 12, 30}};
  const Response box =
      rich_text::place_with_tokens(ui, edit, app.store(), {.channel_id = settings_frame::target(app)}).response;
  if (takes_focus) box.request_focus();
  ui.painter().set(
      behind, {drawcore::shape::RectangleSpec{.rect = box.rect.grown(-1),
                                              .corners = {.sw = 7, .se = 7},
                                              .fill = palette::black(colours.light ? 10 : 31),
                                              .line = {1, box.has_focus() ? colours.text_link : palette::faint(51)}}});
  // The minimum keeps the unsigned subtraction from wrapping: a text of 4100 characters gives 0
  // left.
  const size_t left = LONGEST - std::min(text::length(text), LONGEST);
  ui.painter().text(box.rect.max - Vec2{16, 14}, RIGHT_CENTER, std::to_string(left), fonts::bold(14),
                    colours.text_normal);
}

void apply_format_marker(DraftField field, std::string_view marker) {
  const size_t length = text::length(field.text);
  const CursorRange selected = field.selection();
  // The anchor may lie on either side of the cursor, and both are held to the text's length, in
  // case the selection is from a longer text.
  const size_t from = std::min({selected.anchor, selected.cursor, length});
  const size_t to = std::min(std::max(selected.anchor, selected.cursor), length);
  const bool is_quote = marker == QUOTE;
  const std::vector<size_t> places = is_quote ? line_starts(field.text, from, to) : std::vector{from, to};
  // All markers must fit or none is written: 4094 characters and a pair of "**" would make 4098.
  if (length + places.size() * marker.size() > LONGEST) return;
  // Goes from back to front, because an insertion moves everything behind it and would make the
  // later places wrong.
  for (auto place = places.rbegin(); place != places.rend(); ++place) field.replace(*place, *place, marker);
  // Keeps the same text selected: with "hi" selected in "say hi", "**" turns 4 to 6 into 6 to 8. A
  // quote moves the start by one marker and the end by one for every line. With nothing selected,
  // the cursor ends up between the two markers.
  field.select({from + marker.size(), to + (is_quote ? places.size() : 1) * marker.size()});
  field.ctx.request_focus(field.id);
}

}
