/*
 * Builds form fields that write the user's choice straight into the caller's values and send
 * nothing themselves. begin_field opens a field with its line, title and optional description, the
 * control follows, and field_hint can close it with small print. The age restriction and the
 * spoiler flag are separate in the edit but are shown here as one group of three radio rows.
 */
#include "ui/channel_settings/fields.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"

namespace ui::channel_settings {
namespace {

constexpr Choice<uint32_t> SLOWMODES[] = {
    {0, "Off"},           {5, "5 seconds"},   {10, "10 seconds"}, {15, "15 seconds"},  {30, "30 seconds"},
    {60, "1 minute"},     {120, "2 minutes"}, {300, "5 minutes"}, {600, "10 minutes"}, {900, "15 minutes"},
    {1800, "30 minutes"}, {3600, "1 hour"},   {7200, "2 hours"},  {21600, "6 hours"}};

constexpr Choice<uint32_t> ARCHIVE_MINUTES[] = {
    {60, "1 Hour"}, {1440, "24 Hours"}, {4320, "3 Days"}, {10080, "1 Week"}};

struct Visibility {
  const char *title, *text;
  bool is_spoiler = false, nsfw = false;
};
// The order matters: draw_content_visibility picks the current entry by index, 0 for neither flag,
// 1 for spoiler and 2 for age-restricted.
constexpr Visibility VISIBILITIES[] = {
    {"Default", "Channel content is always visible."},
    {.title = "Spoiler Channel",
     .text = "Mark this channel as containing spoilers, so that plot twists, heavy topics, or other sensitive "
             "discussions are hidden until users choose to view.",
     .is_spoiler = true},
    {.title = "Age-Restricted Channel",
     .text = "Users will need to confirm they are of over the legal age to view in the content in this channel. "
             "Age-restricted channels are exempt from the explicit content filter.",
     .nsfw = true},
};

Response draw_visibility(Ui& ui, const Visibility& choice, bool is_current) {
  constexpr float INDENT = 32, TITLE = 25;
  const palette::Palette& colours = palette::current();
  Painter& painter = ui.painter();
  const std::string_view title = i18n::translate(choice.title);
  // The text is laid out before the row exists, because its wrapped height decides how tall the
  // row must be.
  const GalleyRef text =
      painter.layout(i18n::translate(choice.text), fonts::plain(14), colours.text_muted, ui.available_width() - INDENT);
  const Response row = list_row(ui, {.name = title,
                                     .height = TITLE + text->rect.height(),
                                     .selected = is_current,
                                     .kind = WidgetNode::Radio,
                                     .fill = Shades{},
                                     .selected_fill = Colour{}});
  paint_radio(painter, row.rect.min + Vec2{10, 11}, is_current);
  painter.text(row.rect.min + Vec2{INDENT, 11}, LEFT_CENTER, title, fonts::plain(16), colours.header_primary);
  painter.galley(row.rect.min + Vec2{INDENT, TITLE}, text, colours.text_muted);
  return row;
}

}

void begin_field(Ui& ui, const Caption& title, const Caption& text) {
  separator(ui);
  field_label(ui, title);
  if (text.empty()) return;
  description(ui, text);
  ui.space(8);
}

void field_hint(Ui& ui, const Caption& text) {
  ui.space(6);
  label(ui, text, fonts::plain(12), palette::current().text_muted);
}

void slowmode_box(Ui& ui, Id id, uint32_t& seconds) {
  // The placeholder spells out the number for a value without an entry in SLOWMODES: 45 gives
  // "45s".
  select_box<uint32_t>(ui, id, seconds, SLOWMODES, {.placeholder = std::to_string(seconds) + "s"});
}

void draw_content_visibility(Ui& ui, ChannelEdit& edit) {
  begin_field(ui, "CONTENT VISIBILITY");
  // With both flags set, the age restriction wins and its row is the selected one. The entry is
  // chosen before the loop, so a click does not move the selection halfway through the rows.
  const Visibility& current = VISIBILITIES[edit.nsfw ? 2 : edit.flags & ChannelEdit::SPOILER ? 1 : 0];
  for (const Visibility& choice : VISIBILITIES) {
    ui.space(&choice == VISIBILITIES ? 4 : 16);
    // The row is drawn by this condition, so the current one must not be skipped earlier. A click
    // on the current row changes nothing, and a spoiler flag hidden behind the age restriction
    // survives it.
    if (!draw_visibility(ui, choice, &choice == &current).clicked() || &choice == &current) continue;
    edit.nsfw = choice.nsfw;
    // Replaces the spoiler bit alone, since the other bits of flags belong to other settings.
    edit.flags = (edit.flags & ~ChannelEdit::SPOILER) | (choice.is_spoiler ? ChannelEdit::SPOILER : 0);
  }
}

void draw_archive_duration(Ui& ui, ChannelEdit& edit, const Caption& hint) {
  uint32_t& minutes = edit.default_auto_archive_duration;
  begin_field(ui, "HIDE AFTER INACTIVITY");
  // As with slowmode, a duration outside the table is still readable: 2880 gives "2880 minutes".
  select_box<uint32_t>(ui, Id::of("archive_after"), minutes, ARCHIVE_MINUTES,
                       {.placeholder = i18n::translate_format("{m} minutes", {{"m", minutes}})});
  field_hint(ui, hint);
}

}
