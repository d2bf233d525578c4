/*
 * Turns a server's boosts into a list of who gave one, whose ends soon and whose has ended, and
 * draws it. read_boosters settles state, date and order from the boosts and the store,
 * request_boosters asks for members that the rows need, and draw_boost_history paints the rows
 * near the visible part. The state is fixed when the history is read, so a boost turns to
 * EndingSoon or Ended after another call of read_boosters.
 */
#include "ui/boosts/history.h"

#include <algorithm>
#include <set>

#include "app/member_requests.h"
#include "app/wishes/people.h"
#include "store/members.h"
#include "store/names.h"
#include "store/users.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/boosts/perk_art.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/named_sentence.h"

namespace ui::boosts {
namespace {

using discord::commerce::GuildBoost;

constexpr int64_t WARNING_MS = 3 * 24 * 3600 * 1000;
constexpr float ROW = 28;

// Falls back from the boost's own user to the store's, and then to a bare user that keeps the id,
// so the row can still be drawn and its member requested.
User giver_of(const GuildBoost& boost, const store::Store& store) {
  if (boost.user) return *boost.user;
  if (const User* known = store::user(store, boost.user_id)) return *known;
  return {.id = boost.user_id, .username = std::string(i18n::translate("Unknown User"))};
}

// If now is day 10, an end on day 12 gives EndingSoon dated day 9, an end on day 20 gives Active
// dated by the start, and an end on day 8 gives Ended dated day 8.
Booster booster_of(const GuildBoost& boost, const store::Store& store, int64_t now) {
  const auto end = format::unix_ms_of(boost.ends_at);
  const int64_t start = boost.id.value ? created_ms(boost.id) : 0;
  User user = giver_of(boost, store);
  // Must precede the warning test, which a past end would also pass. A boost can be flagged as
  // ended without an end, and its start then dates the row.
  if (boost.ended || (end && *end <= now)) return {std::move(user), Booster::Ended, end.value_or(start)};
  // Dated by the start of the warning, which is never later than now, so the row sorts among past
  // events.
  if (end && *end - now <= WARNING_MS) return {std::move(user), Booster::EndingSoon, *end - WARNING_MS, *end};
  return {std::move(user), Booster::Active, start};
}

// draw_row fills in {date}, but hands the name to paint_named_line separately, so that it gets its
// own font and colour.
const char* sentence_of(const Booster& booster) {
  switch (booster.state) {
  case Booster::EndingSoon:
    return "{name} boost expiring {date}.";
  case Booster::Ended:
    return "{name} 1 boost expired.";
  case Booster::Active:
    return "{name} gave 1 boost.";
  }
  return "";
}

void paint_event_icon(Ui& ui, Vec2 center, Booster::State state) {
  if (state == Booster::Active)
    return paint_icon(ui.painter(), center, icons::BOOST, 18, palette::current().text_muted);
  const Colour ink = state == Booster::Ended ? Colour{248, 126, 122, 255} : WARNING_ORANGE;
  paint_icon(ui.painter(), center, perk_icons::GEM_SLASH, 18, status_ink(ink));
}

Colour name_ink(const store::Store& store, Snowflake guild, const store::Member* member) {
  const auto rgb = member ? store::member_color(store, guild, member->roles) : std::nullopt;
  if (!rgb) return palette::current().text_normal;
  return palette::legible(colour_math::from_rgb(*rgb));
}

void draw_row(App& app, Ui& ui, const Rect& row, Snowflake guild, const Booster& booster, size_t index) {
  constexpr float POPOUT_ROOM = 330;
  const auto& colours = palette::current();
  const float y = row.center().y;
  paint_event_icon(ui, {row.min.x + 9, y}, booster.state);

  // Painted before the sentence, because its left edge limits the sentence's width.
  const Rect date = ui.painter().text({row.max.x, y}, RIGHT_CENTER, format::day_label(booster.time), fonts::medium(12),
                                      colours.text_muted);
  const Response when = ui.interact(date, Id::of("gp_boost_when", index), Sense::hover());
  if (when.hovered()) when.tooltip(format::full_time(booster.time / 1000));

  const auto* member = store::member(app.store(), guild, booster.user.id);
  const std::string_view name = member && !member->nick.empty() ? member->nick : booster.user.username;
  const Vec2 left{row.min.x + 22, y};
  // ending_at is 0 unless the boost ends soon, which does no harm: the other sentences have no
  // {date}.
  const std::string event = i18n::translate_format(
      sentence_of(booster), {{"date", format::date(booster.ending_at, format::DateLength::DayAndMonth)}});
  const Rect written =
      paint_named_line(ui, left, event, {fonts::plain(16), colours.text_normal}, name,
                       {fonts::bold(16), name_ink(app.store(), guild, member)}, date.min.x - 8 - left.x);
  const Response who = ui.interact(written, Id::of("gp_boost_who", index), Sense::clicks());
  if (who.hand().describe(WidgetNode::Link, name).clicked())
    app.later(wishes::ToggleUserPopout{booster.user, guild, row.min - Vec2{POPOUT_ROOM, 0}});
}

}

BoostHistory read_boosters(std::span<const GuildBoost> boosts, const store::Store& store, int64_t now) {
  BoostHistory history;
  for (const GuildBoost& boost : boosts) {
    history.boosters.push_back(booster_of(boost, store, now));
    // Boosts flagged as ended stay in the list but count neither as the user's own nor as
    // persistent.
    if (boost.ended) continue;
    history.current_user_boosting |= store->me && store->me->id == boost.user_id;
    history.persistent_boosts += !format::unix_ms_of(boost.ends_at);
  }
  // Stable, so boosts with equal times keep the order in which they came.
  std::ranges::stable_sort(history.boosters, std::greater{}, &Booster::time);
  return history;
}

void request_boosters(App& app, Snowflake guild, const BoostHistory& history) {
  const store::Store& store = app.store();
  // A set, so that someone who gave three boosts is requested once.
  std::set<Snowflake> unknown;
  for (const Booster& booster : history.boosters)
    if (store::is_unasked_member(store, guild, booster.user.id)) unknown.insert(booster.user.id);
  app::request_members(app, guild, std::vector(unknown.begin(), unknown.end()));
}

void draw_boost_history(App& app, Ui& ui, Snowflake guild, const BoostHistory& history) {
  const size_t count = history.boosters.size();
  // Takes the height of all rows, though few are drawn, so that scrolling covers the full list.
  const Rect list = ui.allocate({ui.available_width(), float(count) * ROW + 8}).rect;
  // Clamped before the cast, since a negative float has no valid size_t value. A point 70 below
  // the top gives 70 / 28 = 2.5, so row 2.
  const auto row_at = [&](float y) { return size_t(std::clamp((y - list.min.y) / ROW, 0.f, float(count))); };
  // One row beyond each edge, so that Tab finds the next name and scrolls to it.
  for (size_t i = row_at(ui.clip_rect().min.y - ROW); i < row_at(ui.clip_rect().max.y + 2 * ROW); ++i) {
    const Rect row = Rect::from_size(list.min + Vec2{16, float(i) * ROW}, {list.width() - 32, 20});
    draw_row(app, ui, row, guild, history.boosters[i], i);
  }
}

}
