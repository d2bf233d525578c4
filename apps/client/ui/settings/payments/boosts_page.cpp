/*
 * Builds the Server Boost page from two parts: the account's own boost slots, loaded and shown as
 * cards, and a fixed table of what each server level brings. Headings and perks of the table share
 * one row type and one drawing function, which keeps their columns aligned.
 */
#include <array>
#include <cmath>

#include "discord/routes/billing.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::settings {
namespace {

using discord::commerce::BoostSlot;

// The three values stand for levels 1 to 3, from left to right; the heading rows leave the perk
// empty.
struct PerkRow {
  const char* perk;
  std::array<const char*, 3> by_level;
};
constexpr PerkRow LEVEL_NAMES{"", {"Level 1", "Level 2", "Level 3"}},
    LEVEL_COSTS{"", {"2 Boosts", "7 Boosts", "14 Boosts"}};
constexpr PerkRow BOOST_PERK_LEVELS[] = {
    {"Emoji Slots", {"100", "150", "250"}},
    {"Sticker Slots", {"15", "30", "60"}},
    {"Soundboard Slots", {"24", "36", "48"}},
    {"Stream Quality", {"720p & 60 fps", "1080p & 60 fps", "1080p & 60 fps"}},
    {"Audio Quality", {"128 kbps", "256 kbps", "384 kbps"}},
    {"Upload Size Limit", {"10 MB", "50 MB", "100 MB"}},
    {"Video Stage Seats", {"50", "150", "300"}},
};

// A slot without a subscription isn't spent on a server. One whose server isn't in the store gets
// a general text instead of a name.
Caption boost_title(const store::Store& store, const BoostSlot& slot) {
  if (!slot.premium_guild_subscription) return "Unused Boost";
  const Guild* guild = store::guild(store, slot.premium_guild_subscription->guild_id);
  return guild ? Caption(guild->name) : "A server you're no longer in";
}

// The order ranks the states: cancelled hides a cooldown, and a cooldown hides whether the Boost
// is in use.
Caption boost_state(const BoostSlot& slot) {
  if (slot.canceled) return "Cancelled Boost";
  // An empty optional compares less than any number, so a missing cooldown fails the test and is
  // never dereferenced.
  if (const auto end = format::unix_ms_of(slot.cooldown_ends_at); end > format::now_ms())
    return i18n::translate_format("On cooldown until {date}", {{"date", format::date(*end)}});
  return slot.premium_guild_subscription ? "Can be moved to another server" : "Ready to use";
}

void draw_boosts(App& app, Ui& ui) {
  const auto slots = settings_frame::load(app, routes::boost_slots());
  // The separator is drawn even without a list, as it is after one.
  if (not_loaded(ui, slots)) return separator(ui, 32);
  page_title(ui, i18n::translate_format("Your Boosts — {n}", {{"n", slots->size()}}));
  if (slots->empty()) description(ui, "You have no Boosts.");
  for (const BoostSlot& slot : *slots)
    card(ui, [&](Ui& ui) { title_and_note(ui, boost_title(app.store(), slot), boost_state(slot)); });
  separator(ui, 32);
}

void draw_perk_row(Ui& ui, const PerkRow& row, float height, float text_size, Colour ink) {
  const Rect line = ui.allocate({ui.available_width(), height}).rect;
  // Perk names take 36% and the levels share the rest: a width of 500 gives 180 for names and 320
  // / 3, about 107, for each level.
  const float names = std::round(line.width() * 0.36f), column = (line.width() - names) / 3;
  Vec2 at{line.min.x, line.center().y};
  paint_fitted_caption(ui, at, LEFT_CENTER, i18n::translate(row.perk), fonts::plain(14),
                       palette::current().header_primary, names - 12);
  at.x += names;
  for (const char* value : row.by_level) {
    // The 12 held back keeps a long value from touching the next column.
    paint_fitted_caption(ui, at, LEFT_CENTER, i18n::translate(value), fonts::plain(text_size), ink, column - 12);
    at.x += column;
  }
}

void draw_perks(App&, Ui& ui) {
  const auto& colours = palette::current();
  // Heights and text sizes differ between the rows, but the columns depend on the width alone.
  draw_perk_row(ui, LEVEL_NAMES, 20, 15, colours.header_primary);
  draw_perk_row(ui, LEVEL_COSTS, 18, 12, colours.text_muted);
  for (const PerkRow& row : BOOST_PERK_LEVELS) draw_perk_row(ui, row, 30, 14, colours.text_normal);
}

constexpr settings_frame::Section SECTIONS[] = {{"Perks", draw_perks}};

}

constexpr settings_frame::Page BOOSTS_PAGE{
    .key = "BOOSTS", .title = "Server Boost", .icon = icons::BOOST, .draw = draw_boosts, .sections = SECTIONS};

}
