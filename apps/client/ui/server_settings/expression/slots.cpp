/*
 * Works out how many expressions the guild may have and who may change them, and draws the parts
 * of the pages that show it. The boost level picks the number from a `Slots` table, a feature of
 * the guild can raise it, and the header takes off what is used. Everything is read from the store
 * at each call, so a change of level or rights shows at the next drawing.
 */
#include "ui/server_settings/expression/slots.h"

#include <algorithm>

#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "ui/server_settings/row_table.h"
#include "ui/settings_frame/question.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"

namespace ui::server_settings {
namespace {

using i18n::translate_format, settings_frame::target;

// Indexed by level, so it needs as many entries as `Slots::by_level`.
constexpr int BOOSTS_NEEDED[] = {0, 2, 7, 14};

void draw_boost_level(Ui& ui, size_t level, const std::string& gain) {
  const palette::Palette& colours = palette::current();
  const TableRow row{ui.allocate({ui.available_width(), 48}).rect};
  paint_icon(ui.painter(), row.at(7), icons::LOCK, 14, colours.interactive_muted);
  const Rect name = paint_line(ui, row.at(24), translate_format("Level {n}", {{"n", level}}), fonts::bold(14),
                               colours.header_primary);
  const Rect boosts =
      paint_line(ui, row.at(24 + name.width() + 10), translate_format("{n} Boosts", {{"n", BOOSTS_NEEDED[level]}}),
                 fonts::plain(14), colours.text_muted);
  // The gain is cut to what the level and the boosts leave free, less a gap of 10, so that the
  // texts don't overlap.
  const std::string shown = cut_to_width(ui, gain, fonts::plain(14), row.rect.max.x - boosts.max.x - 10);
  ui.painter().text(row.from_right(0), RIGHT_CENTER, shown, fonts::plain(14), colours.text_normal);
  paint_rule_below(ui, row.rect);
}

}

bool may_upload_expressions(const store::Store& store, Snowflake guild) {
  return has_any<MANAGE_GUILD_EXPRESSIONS>(store, guild) || store::can_create(store, guild, CREATE_GUILD_EXPRESSIONS);
}

// Whoever may create can also manage their own uploads. Without a known uploader the item counts
// as somebody else's, and the right to manage is needed.
bool may_manage(App& app, const std::optional<User>& uploader) {
  const bool is_mine = uploader && store::is_me(app.store(), uploader->id);
  return (is_mine ? may_upload_expressions : has_any<MANAGE_GUILD_EXPRESSIONS>)(app.store(), target(app));
}

// Level 0 also stands for a guild that is no longer in the store, so callers can go on without a
// check.
uint8_t boost_level(App& app) {
  const Guild* guild = store::guild(app.store(), target(app));
  return guild ? format::boost_level(*guild) : 0;
}

size_t all_slots(App& app, const Slots& slots) {
  const Guild* guild = store::guild(app.store(), target(app));
  const size_t of_level = slots.by_level[boost_level(app)];
  // The larger number counts, so a feature can't take slots away: MORE_EMOJI gives 200 at level 0,
  // but level 3 stays at 250.
  return guild && has_feature(*guild, slots.feature) ? std::max(of_level, slots.with_feature) : of_level;
}

size_t free_slots(App& app, const Slots& slots, size_t used) {
  const size_t all = all_slots(app, slots);
  // A guild can hold more than its level allows, for example after losing boosts. The numbers are
  // unsigned, so 9 used of 8 must be capped to give 0 instead of a huge number.
  return all - std::min(used, all);
}

bool draw_slots_header(App& app, Ui& ui, const Slots& slots, size_t used, const char* upload, bool is_uploading) {
  const uint8_t level = boost_level(app);
  const size_t free = free_slots(app, slots, used);
  const Caption title = level ? Caption(translate_format("Level {n}", {{"n", level}})) : "Free Slots";
  const std::string available =
      translate_format("{free} of {slots} slots available", {{"free", free}, {"slots", all_slots(app, slots)}});
  // Both texts are measured first: if they don't fit side by side with 16 between them, they go
  // below each other.
  const float needed = text_width(ui, title.shown(), fonts::bold(16)) + text_width(ui, available, fonts::plain(14));
  const auto draw_title = [&](Ui& ui) { label(ui, title, fonts::bold(16), palette::current().header_primary); };
  if (needed + 16 > ui.available_width()) {
    draw_title(ui);
    description(ui, available);
  } else {
    ui.row([&](Ui& ui) {
      draw_title(ui);
      ui.with_layout(Layout::row_from_right(), [&](Ui& ui) { description(ui, available); });
    });
  }
  ui.space(12);
  // Disabled without a free slot and also during an upload, so a second one can't be started from
  // here.
  const bool is_clicked =
      button(ui, is_uploading ? "Uploading…" : upload, {.enabled = free && !is_uploading}).clicked();
  ui.space(16);
  return is_clicked;
}

void draw_boost_levels(App& app, Ui& ui, const Slots& slots, const char* gain) {
  ui.space(24);
  const auto& all = slots.by_level;
  // Starts above the current level, so `level - 1` is always a valid index, and at the highest
  // level no rows are drawn. For stickers, level 1 shows 15 - 5 = 10 more and 15 in total.
  for (size_t level = boost_level(app) + 1; level < all.size(); ++level)
    draw_boost_level(ui, level, translate_format(gain, {{"more", all[level] - all[level - 1]}, {"total", all[level]}}));
}

void ask_to_delete(App& app, const char* title, std::string_view name, app::Action confirmed) {
  const std::string question =
      translate_format("Are you sure you want to delete {name}? This can't be undone.", {{"name", name}});
  // `confirmed` is handed over to the question and doesn't run here.
  settings_frame::ask(app, {title, question, "Delete"}, std::move(confirmed));
}

}
