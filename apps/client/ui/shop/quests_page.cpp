/*
 * Draws the Quests page: tabs and the Orbs balance in the header, and below them a banner, a
 * heading and a grid of cards. The header writes the chosen tab into the app's state, and the
 * contents read it there to choose what to list. Loading comes first, and nothing else in the
 * contents is drawn until the quests are there. The list is worked out anew at each draw, so
 * quests start and expire on the page as time passes.
 */
#include <algorithm>

#include "app/home_page_answers.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "ui/friends/page_header.h"
#include "ui/shop/page_frame.h"
#include "ui/shop/pages.h"
#include "ui/shop/quest_card.h"
#include "ui/shop/quest_texts.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/quest_pieces.h"

namespace ui::shop {
namespace {

// Held in the app's state, so the chosen tab outlasts a single draw.
struct QuestsPage {
  QuestTab tab = QuestTab::Available;
};

void draw_header(App& app, Ui& ui) {
  // A reference, so assigning to it below changes the stored tab.
  QuestTab& shown = app.state<QuestsPage>().tab;
  const friends::Tab tabs[] = {{.label = "All Quests", .selected = shown == QuestTab::Available},
                               {.label = "Claimed Quests", .selected = shown == QuestTab::Claimed}};
  // The click comes back as the tab's index, so the order of `tabs` matters: 0 is Available and 1
  // is Claimed. `tabs` was filled before the click, so its highlight follows at the next draw.
  if (const auto clicked = friends::draw_tabs(ui, tabs)) shown = *clicked ? QuestTab::Claimed : QuestTab::Available;
  draw_orb_balance(app, ui);
}

void draw_orbs_banner(App& app, Ui& ui) {
  // Positions scale with the banner but radii don't: in a banner of 1000 by 190, the first orb is
  // centred at (780, 85.5) with a radius of 46.
  constexpr struct {
    Vec2 share;  // of the banner's size
    float radius;
  } ORBS[] = {{{0.78f, 0.45f}, 46}, {{0.92f, 0.25f}, 22}, {{0.64f, 0.25f}, 14}};
  constexpr float ORBS_BESIDE_TEXT = 600;
  const Rect banner = ui.allocate({ui.available_width(), 190}).rect;
  paint_gradient_rect(ui, banner, 12, {11, 12, 30, 255}, {42, 31, 110, 255});
  Painter behind = ui.painter_at(banner);
  // In a narrow banner the text runs across the orbs, so they fade to a quarter. The fading is set
  // on their own painter and leaves the captions alone.
  if (banner.width() < ORBS_BESIDE_TEXT) behind.multiply_opacity(0.25f);
  for (const auto& [share, radius] : ORBS) paint_orb(behind, banner.min + banner.size() * share, radius);

  const Vec2 left = banner.min + Vec2{28, 0};
  // The text starts 28 from the left edge, so taking off 40 leaves 12 free at the right.
  const float width = banner.width() - 40;
  paint_fitted_caption(ui, left + Vec2{0, 48}, LEFT_CENTER, i18n::translate("INTRODUCING"), fonts::bold(30),
                       palette::WHITE, width);
  paint_line(ui, left + Vec2{0, 84}, "DISCORD ORBS", fonts::bold(30), palette::WHITE, width);
  paint_fitted_caption(ui, left + Vec2{0, 116}, LEFT_CENTER,
                       i18n::translate("Reward Your Play. Earn through Quests. Spend in the Shop."), fonts::plain(14),
                       {220, 220, 220, 220}, width);
  const Caption explore = "Explore Orbs Shop";
  // Measured from the caption as shown, so a longer translation widens the button. Short ones keep
  // it at 150.
  const float button = std::max(caption_size(ui.painter(), explore.shown(), fonts::bold(14)).x + 24, 150.f);
  // The change of page is queued with `later` instead of being made in the middle of drawing this
  // page.
  if (banner_button(ui, Rect::from_size(left + Vec2{0, 136}, {button, 36}), explore, {30, 31, 34, 255}).clicked())
    app.later([](App& app) { app::open_home_page(app, app::HomePage::Shop); });
}

void draw_cards(App& app, Ui& ui, const std::vector<const Quest*>& quests) {
  constexpr float TWO_COLUMNS = 696;
  // From 696 upwards there are two columns, below that one.
  const Grid grid(ui.available_width(), ui.available_width() >= TWO_COLUMNS ? 2 : 1);
  draw_grid(ui, grid, quests.size(), QUEST_CARD_HEIGHT,
            [&](const Rect& card, size_t place) { draw_quest_card(app, ui, card, *quests[place]); });
  ui.space(16);
}

void draw_contents(App& app, Ui& ui) {
  const auto quests = app::load_quests(app);
  // While loading or after a failure this draws the matching notice and ends here. The code below
  // may then read `quests` without a check.
  if (not_loaded(ui, quests, {.loading = "Loading Quests…", .failure = "Couldn't load Quests."})) return;
  const QuestTab tab = app.state<QuestsPage>().tab;
  const bool shows_claimed = tab == QuestTab::Claimed;
  // `listed` holds pointers into `quests`, which must therefore stay in scope until the cards are
  // drawn.
  const auto listed = listed_quests(quests->quests, tab, ::format::now_ms());
  ui.space(20);
  // The claimed tab has no banner and begins with its heading.
  if (!shows_claimed) {
    draw_orbs_banner(app, ui);
    ui.space(28);
  }
  // The count is that of the listed quests, so it always agrees with the number of cards below.
  const Caption heading = shows_claimed
                              ? Caption(i18n::translate_format("Claimed Quests – {count}", {{"count", listed.size()}}))
                              : Caption("Available Quests");
  label(ui, heading, fonts::bold(20), palette::current().header_primary);
  ui.space(16);
  if (!listed.empty()) return draw_cards(app, ui, listed);
  friends::draw_empty_page(ui, shows_claimed ? "Quests you claim will show up here."
                                             : "No quests right now. Check back soon!");
}

}

void draw_quests_page(App& app, Ui& ui) {
  draw_page(
      ui, {.icon = icons::QUESTS, .title = "Quests"}, [&](Ui& ui) { draw_header(app, ui); },
      [&](Ui& ui) { draw_contents(app, ui); });
}

}
