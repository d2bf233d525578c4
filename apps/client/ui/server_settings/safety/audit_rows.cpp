/*
 * Paints an entry of the audit log as a card with avatar, sentence and time, and the panel of
 * details that hangs below it. Whether there are details decides if the row can be clicked, lights
 * up and has a chevron. The row merely reports the click: the caller keeps what is expanded,
 * passes it back in and draws the panel. Both parts share one radius and leave the corners between
 * them square, so they look like one card.
 */
#include "ui/server_settings/safety/audit_rows.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "text/sentence.h"
#include "ui/server_settings/safety/audit_actions.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/shades.h"

namespace ui::server_settings {
namespace {

constexpr float RADIUS = 8;
// The avatar is 32 wide around 32, so it ends at 48 and leaves 12 before the text.
constexpr float TEXT_LEFT = 60, TEXT_RIGHT = 48;

// The new status comes with the options and not as a change. It is empty for other actions, so
// that an option of the same name isn't taken for one.
std::string_view voice_status(const AuditLogEntry& entry) {
  return entry.action == audit_action::VOICE_STATUS_SET ? entry.options["status"].text() : std::string_view();
}

// Has to name the same things that draw_audit_details draws; otherwise a row would open to an
// empty panel or hide details that can't be reached.
bool has_details(const AuditLogEntry& entry) {
  return !entry.changes.empty() || !entry.reason.empty() || !voice_status(entry).empty();
}

Colour bar_colour(const AuditLogEntry& entry) {
  switch (audit_action_of(entry.action).tone) {
  case AuditTone::Added:
    return {35, 165, 90, 255};
  case AuditTone::Removed:
    return palette::current().danger;
  case AuditTone::Changed:
    return {240, 178, 50, 255};
  }
  // A new tone needs a case above, since getting here is undefined behaviour.
  std::unreachable();
}

void paint_card(Ui& ui, const Rect& rect, Colour fill, Colour bar, bool is_expanded) {
  // Square when expanded, as the details continue the card downwards.
  const float lower = is_expanded ? 0 : RADIUS;
  const CornerRadii corners{.nw = RADIUS, .ne = RADIUS, .sw = lower, .se = lower};
  ui.painter().rect(rect, corners, fill);
  // The bar is narrower than the corners, so it is cut out of the card's own shape.
  ui.painter_at(Rect::from_size(rect.min, {4, rect.height()})).rect(rect, corners, bar);
}

// AutoMod, an absent user and a user whom the log doesn't list get an empty address, and the
// avatar is left with the name.
void paint_actor(Ui& ui, Vec2 center, const AuditScene& scene) {
  const bool is_person = scene.entry.user && !audit_action::is_by_automod(scene.entry.action);
  const auto user = is_person ? scene.log.users.find(*scene.entry.user) : scene.log.users.end();
  const std::string address = user == scene.log.users.end() ? std::string() : avatar_url(user->second, 64);
  paint_avatar(ui, Rect::around(center, {32, 32}), address, audit_actor_name(scene));
}

TextJob sentence_job(const AuditScene& scene, float width) {
  const palette::Palette& colours = palette::current();
  // One line, cut where the room ends. A row narrower than the two margins would give a negative
  // width, so at least 1 is kept: 100 - 60 - 48 is -8 and becomes 1.
  TextJob job{.max_width = std::max(width, 1.f), .max_rows = 1, .break_anywhere = true, .break_on_newline = false};
  for (const auto& [text, bold] : format_audit_entry(scene))
    job.append(text, 0,
               {.font = bold ? fonts::bold(15) : fonts::plain(15),
                .colour = bold ? colours.header_primary : colours.text_normal});
  return job;
}

void draw_reason(Ui& ui, std::string_view reason) {
  const Colour colour = palette::current().text_normal;
  TextJob job;
  job.append(i18n::translate("Reason:"), 0, {.font = fonts::bold(14), .colour = colour});
  job.append(reason, 4, {.font = fonts::plain(14), .colour = colour});
  ui.label(std::move(job));
}

void draw_status_change(Ui& ui, std::string_view status) {
  const Colour colour = palette::current().text_normal;
  TextJob job;
  // The template has a single gap, so its name needn't be looked at. Working in pieces lets the
  // status be bold wherever it stands in the sentence.
  for (const auto& [text, gap] : i18n::pieces_of("Set to {status}"))
    job.append(gap ? status : text, 0, {.font = gap ? fonts::bold(14) : fonts::plain(14), .colour = colour});
  ui.label(std::move(job));
}

}

bool draw_audit_row(Ui& ui, const AuditScene& scene, Id id, bool is_expanded) {
  const palette::Palette& colours = palette::current();
  const bool can_expand = has_details(scene.entry);
  const Rect rect = ui.allocate({ui.available_width(), AUDIT_ROW_HEIGHT}).rect;
  // A row without details still senses the pointer but takes no clicks.
  const Response row = ui.interact(rect, id, can_expand ? Sense::clicks() : Sense::hover());
  const float middle = rect.center().y, left = rect.min.x + TEXT_LEFT;

  paint_card(ui, rect, palette::faint(can_expand && is_lit(row) ? 36 : 20), bar_colour(scene.entry), is_expanded);
  paint_actor(ui, {rect.min.x + 32, middle}, scene);
  const TextJob sentence = sentence_job(scene, rect.width() - TEXT_LEFT - TEXT_RIGHT);
  // In a row of 60 the middle is 30: the sentence begins at 11 and the time is centred on 41.
  ui.painter().galley({left, middle - 19}, ui.painter().layout(sentence), colours.text_normal);
  ui.painter().text({left, middle + 11}, LEFT_CENTER, format::log_time(created_ms(scene.entry.id)), fonts::plain(12),
                    colours.text_muted);
  // The job holds the whole sentence, even if the painted line is cut, so the description is
  // complete.
  row.describe(can_expand ? WidgetNode::Button : WidgetNode::Label, sentence.text);
  if (!can_expand) return false;
  paint_icon(ui.painter(), {rect.max.x - 22, middle}, is_expanded ? icons::CHEVRON_DOWN : icons::CHEVRON_RIGHT, 12,
             colours.interactive_normal);
  return row.hand().clicked();
}

Response draw_audit_details(Ui& ui, const AuditLogEntry& entry) {
  const Frame frame{.inner = Margin::xy(16, 12), .corners = {.sw = RADIUS, .se = RADIUS}, .fill = palette::faint(10)};
  return frame.show(ui, [&](Ui& ui) {
    // Fills the width, so that the panel is as wide as the row even when its texts are short.
    ui.set_min_width(ui.available_width());
    ui.spacing().y = 6;
    // Status, changes, then reason. The caller takes the height of the returned rectangle to
    // reserve the same space while the panel is out of view.
    if (const std::string_view status = voice_status(entry); !status.empty()) draw_status_change(ui, status);
    for (const AuditChange& change : entry.changes)
      label(ui, audit_change_text(change), fonts::plain(14), palette::current().text_normal);
    if (!entry.reason.empty()) draw_reason(ui, entry.reason);
  });
}

}
