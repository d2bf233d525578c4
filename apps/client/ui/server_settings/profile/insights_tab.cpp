/*
 * Draws a settings page with four figures about a server, taken from one counts request and the
 * server's ID, and a button that leads to the website for the charts. The page descriptor at the
 * end gives the settings frame a permission check, a draw function and a clean-up. Drawing and
 * clean-up build the same route from the current target, so leaving the tab drops what it loaded
 * and the next visit asks again.
 */
#include "app/pages.h"
#include "discord/addresses.h"
#include "discord/routes/guild_settings.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "text/format/time_texts.h"
#include "ui/server_settings/rights.h"
#include "ui/server_settings/tabs.h"
#include "ui/server_settings/ways_out.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"

namespace ui::server_settings {
namespace {

using settings_frame::target;

struct Figure {
  const char* title;
  std::string value;
};

// A server that isn't in the store gives false. Otherwise both are needed: the community feature
// on the server and the user's right to see its insights.
bool may_see_insights(const store::Store& store, Snowflake id) {
  const Guild* guild = store::guild(store, id);
  return guild && has_feature(*guild, "COMMUNITY") && has_any<VIEW_GUILD_INSIGHTS>(store, id);
}

void paint_card(Ui& ui, const Rect& card, const Figure& figure) {
  constexpr float INSET = 14;
  const palette::Palette& colours = palette::current();
  const float room = card.width() - 2 * INSET;
  ui.painter().rect(card, CornerRadii::same(8), colours.bg_secondary);
  paint_fitted_caption(ui, card.min + Vec2{INSET, 22}, LEFT_CENTER, i18n::translate(figure.title), fonts::bold(12),
                       colours.header_secondary, room);
  paint_line(ui, card.min + Vec2{INSET, 48}, figure.value, fonts::bold(20), colours.header_primary, room);
}

// The four figures are side by side or, if there is too little room, two by two.
void draw_cards(Ui& ui, std::span<const Figure> figures) {
  // Four columns need 4 * 160 + 3 * 8 = 664 of width; anything less gives two.
  constexpr float GAP = 8, HEIGHT = 74, NARROWEST = 160;
  const size_t columns = ui.available_width() >= 4 * NARROWEST + 3 * GAP ? 4 : 2;
  // With one gap added, every column counts as a card plus a gap: at 664, (664 + 8) / 4 - 8 = 160.
  const float width = (ui.available_width() + GAP) / float(columns) - GAP;
  for (size_t first = 0; first < figures.size(); first += columns) {
    if (first > 0) ui.space(GAP);
    const Vec2 corner = ui.allocate({ui.available_width(), HEIGHT}).rect.min;
    // There is no check for a part-filled row, so the number of figures must divide by both 4 and
    // 2.
    for (size_t i = 0; i < columns; ++i)
      paint_card(ui, Rect::from_size(corner + Vec2{float(i) * (width + GAP), 0}, {width, HEIGHT}), figures[first + i]);
  }
}

void draw_insights_tab(App& app, Ui& ui) {
  page_title(ui, "Server Insights");
  const auto counts = settings_frame::load(app, routes::guild_counts(target(app)));
  // `counts` may only be read below this line.
  if (not_loaded(ui, counts)) return;

  // The creation date comes from the server's ID, not from the loaded counts.
  const Figure figures[] = {
      {"MEMBERS", format::thousands(counts->members)},
      {"ONLINE", format::thousands(counts->online)},
      {"BOOSTS", i18n::translate_format("{boosts} (Level {level})", {{"boosts", format::thousands(counts->boosts)},
                                                                     {"level", counts->premium_tier}})},
      {"CREATED", format::date(created_ms(target(app)))},
  };
  draw_cards(ui, figures);
  ui.space(20);
  note_box(ui, counts->is_partnered ? "Growth, engagement and audience charts come from Discord's analytics, which "
                                      "TalVerno doesn't show yet. Partner program stats are there too."
                                    : "Growth, engagement and audience charts come from Discord's analytics, which "
                                      "TalVerno doesn't show yet.");
  ui.space(16);
  if (button(ui, i18n::translate_format("Open full Insights on {host}", {{"host", discord::addresses::WEB_HOST}}))
          .clicked())
    open_guild_on_web(app);
}

}

constexpr settings_frame::Page INSIGHTS_TAB{
    .key = "ANALYTICS",
    .title = "Server Insights",
    .is_allowed = may_see_insights,
    .draw = draw_insights_tab,
    .left = [](App& app) { app::forget(app, routes::guild_counts(target(app))); }};

}
