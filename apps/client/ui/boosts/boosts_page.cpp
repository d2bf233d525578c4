/*
 * Draws a server's boosts page anew in each frame from three loaded answers: the perks on offer,
 * the unlocked ones and the boosts. The first two become a BoostCatalogue that lives for one call
 * of draw_boosts_page, while the sorted booster history is kept in the app's state until another
 * answer arrives. Wide windows get two columns that scroll separately, narrow ones a single
 * scrolled column. start_afresh has to run when the page opens, since it sets the guild that the
 * dialogs keep and clears what an earlier visit left behind.
 */
#include "ui/boosts/boosts_page.h"

#include "app/pages.h"
#include "app/requests.h"
#include "discord/routes/boosts.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "text/format/service_labels.h"
#include "ui/boosts/actions.h"
#include "ui/boosts/choice_dialogs.h"
#include "ui/boosts/history.h"
#include "ui/boosts/levels_and_perks.h"
#include "ui/boosts/overview.h"
#include "ui/boosts/perk_art.h"
#include "ui/boosts/perk_dialogs.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::boosts {
namespace {

using discord::commerce::GuildBoosts, discord::commerce::PowerUpListings, discord::commerce::UnlockedPowerUps;

// The least width for levels and perks beside the overview; with less, everything goes into one
// column.
constexpr float NARROWEST_BESIDE_OVERVIEW = 300;

// Each answer is in one of three states: it has a value, it has an error, or it has neither and is
// still awaited.
struct Answers {
  app::Loaded<PowerUpListings> listings;
  app::Loaded<UnlockedPowerUps> unlocked;
  app::Loaded<GuildBoosts> boosts;
};

// A large server has thousands of boosts, so they are sorted once for each answer.
struct SortedHistory {
  // Only compared by address to notice a new answer, not read through.
  const GuildBoosts* answer = nullptr;
  BoostHistory history;
};

// Returns a reference into the app's state, so it holds until the next call with another answer. A
// null answer gives an empty history.
const BoostHistory& history_of(App& app, Snowflake guild, const GuildBoosts* answer) {
  auto& sorted = app.state<SortedHistory>();
  if (answer == sorted.answer) return sorted.history;
  sorted = {answer, answer ? read_boosters(answer->list, app.store(), format::now_ms()) : BoostHistory{}};
  // Reached once for each answer thanks to the early return above. The history is looked up again
  // when this runs, instead of capturing a reference to it.
  app.later([guild](App& app) { request_boosters(app, guild, app.state<SortedHistory>().history); });
  return sorted.history;
}

// The unlocked perks are loaded again when the server reaches another level, which changes them.
Answers load_answers(App& app, const Guild& guild) {
  return {app::load(app, routes::powerup_listings(guild.id)),
          app::load(app, routes::unlocked_powerups(guild.id), format::boost_level(guild)),
          app::load(app, routes::guild_boosts(guild.id))};
}

void draw_loading(Ui& ui, const Rect& header, const Answers& answers) {
  // A failed answer no longer counts as awaited, so the sign goes away once each answer has either
  // arrived or failed.
  const auto is_awaited = [](const auto& answer) { return !answer && !answer.error; };
  if (!is_awaited(answers.listings) && !is_awaited(answers.unlocked) && !is_awaited(answers.boosts)) return;
  ui.child({.rect = header, .layout = Layout::row_from_right()}, [](Ui& ui) {
    ui.spacing().x = 8;
    not_loaded(ui, nullptr, nullptr);
  });
}

// The page also shows without its answers, but a perk that is on may then look as if it were off.
void draw_failure(Ui& ui, const Answers& answers) {
  // One error is shown even if several loads failed. The unlocked perks come first, as without
  // them perks look off; the listings come last, as make_catalogue has a built-in list to replace
  // them.
  const app::ApiError* error = answers.unlocked.error ? answers.unlocked.error
                               : answers.boosts.error ? answers.boosts.error
                                                      : answers.listings.error;
  if (!error) return;
  bool again = false;
  const Response notice = Frame{.inner = Margin::xy(24, 12)}.show(ui, [&](Ui& ui) {
    ui.set_width(ui.available_width());
    not_loaded(ui, error, &again, {.failure = "Couldn't load all of this server's Boosts and perks: {e}"});
  });
  ui.painter().segment({notice.rect.min.x, notice.rect.max.y}, notice.rect.max, card_outline());
  if (!again) return;
  // The one button retries every load that failed, including those whose error wasn't shown.
  if (answers.listings.error) *answers.listings.again = true;
  if (answers.unlocked.error) *answers.unlocked.again = true;
  if (answers.boosts.error) *answers.boosts.again = true;
}

void draw_scrolled(Ui& ui, Id id, Body body) {
  ScrollArea{.id = id, .shrink_y = false}.show(ui, body);
}

void draw_activity_heading(Ui& ui) {
  const Rect heading = ui.allocate({ui.available_width(), 36}).rect;
  paint_line(ui, heading.min + Vec2{16, 18}, i18n::translate("Recent Activity"), fonts::bold(16),
             palette::current().header_primary);
}

// In a low window the overview scrolls too, so that its button and some of the list stay within reach.
void draw_side_column(App& app, Ui& ui, const BoostCatalogue& catalogue, const BoostHistory& history) {
  const Snowflake guild = catalogue.guild.id;
  // Room kept for the activity below: 36 for its heading and 84 for the list. With 600 available,
  // the overview gets at most 480 and scrolls beyond that. Without boosters it may take all the
  // height.
  const float list_room = history.boosters.empty() ? 0 : 120;
  const ScrollArea overview{.id = Id::of("gp_boosts_side", guild),
                            .max_size = {1e9f, ui.available_height() - list_room}};
  overview.show(ui, [&](Ui& ui) { draw_boosts_overview(app, ui, catalogue, history); });
  if (history.boosters.empty()) return;
  draw_activity_heading(ui);
  draw_scrolled(ui, Id::of("gp_boost_activity", guild), [&](Ui& ui) { draw_boost_history(app, ui, guild, history); });
}

void draw_side_by_side(App& app, Ui& ui, const BoostCatalogue& catalogue, const BoostHistory& history) {
  // Both columns are cut from the room that is left at this point, so anything drawn above, such
  // as the failure notice, shortens them.
  const Rect page = Rect::from_size(ui.cursor(), ui.available());
  const Rect side{{page.max.x - OVERVIEW_WIDTH, page.min.y}, page.max};
  ui.child({.rect = Rect{page.min, {side.min.x, page.max.y}}}, [&](Ui& ui) {
    draw_scrolled(ui, Id::of("gp_boosts_scroll", catalogue.guild.id), [&](Ui& ui) {
      draw_levels_and_perks(app, ui, catalogue);
      ui.space(64);
    });
  });
  // The half pixel centres a line one pixel wide on a pixel column, which keeps it sharp.
  ui.painter().segment({side.min.x + 0.5f, side.min.y}, {side.min.x + 0.5f, side.max.y}, card_outline());
  ui.child({.rect = side}, [&](Ui& ui) { draw_side_column(app, ui, catalogue, history); });
}

void draw_one_below_another(App& app, Ui& ui, const BoostCatalogue& catalogue, const BoostHistory& history) {
  const Frame in_line_with_cards{.inner = Margin::xy(8, 0)};
  // The same id as the main column in draw_side_by_side. The two layouts aren't drawn in the same
  // frame, so the ids don't clash.
  draw_scrolled(ui, Id::of("gp_boosts_scroll", catalogue.guild.id), [&](Ui& ui) {
    in_line_with_cards.show(ui, [&](Ui& ui) { draw_boosts_overview(app, ui, catalogue, history); });
    draw_levels_and_perks(app, ui, catalogue);
    ui.space(24);
    if (history.boosters.empty()) return;
    in_line_with_cards.show(ui, [&](Ui& ui) {
      draw_activity_heading(ui);
      draw_boost_history(app, ui, catalogue.guild.id, history);
    });
  });
}

}

void start_afresh(App& app, Snowflake guild) {
  app.state<BoostDialog>() = {guild};
  // With the remembered address gone, the next answer is sorted again even if it has the same
  // address as the last one.
  app.state<SortedHistory>() = {};
  app::reload(app, routes::guild_boosts(guild));
  app::reload(app, routes::unlocked_powerups(guild));
}

void draw_boosts_page(App& app, Ui& ui, const Rect& header, Snowflake id) {
  const Guild* guild = store::guild(app.store(), id);
  if (!guild) return;
  // The catalogue points into these answers and into the guild, so all of them have to stay in
  // place until the dialogs below are drawn.
  const Answers answers = load_answers(app, *guild);
  const bool can_manage = store::guild_permissions(app.store(), id).has(MANAGE_GUILD);
  const BoostCatalogue catalogue = make_catalogue(*guild, can_manage, answers.listings.value, answers.unlocked.value);
  const BoostHistory& history = history_of(app, id, answers.boosts.value);
  draw_loading(ui, header, answers);
  draw_failure(ui, answers);
  // Measured after the failure notice is drawn; the width decides the layout anew in each frame,
  // so resizing the window switches it at once.
  if (ui.available_width() >= OVERVIEW_WIDTH + NARROWEST_BESIDE_OVERVIEW)
    draw_side_by_side(app, ui, catalogue, history);
  else
    draw_one_below_another(app, ui, catalogue, history);
  // The dialogs take the context instead of the page's Ui, so neither column clips or scrolls
  // them.
  draw_perk_dialogs(app, ui.ctx(), catalogue);
  draw_choice_dialogs(app, ui.ctx(), catalogue);
}

}
