/*
 * Draws everything about one badge: picture, title, a row of facts with the rarity, and a card
 * with progress, a call to action and the tiers. draw_badge_detail() stacks these from top to
 * bottom, and most parts take a row of fixed height from the layout and paint at worked-out places
 * inside it. Drawing changes no state; a click on the call to action later closes the badge page
 * and goes elsewhere.
 */
#include <algorithm>

#include "app/navigation.h"
#include "app/wishes/settings.h"
#include "discord/addresses.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/badges/badge_card.h"
#include "ui/badges/page_state.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/whole_image.h"

namespace ui::badges {
namespace {

// from is the lowest rarity index that gets this look.
struct RaritySpec {
  uint8_t from;
  const char* name;
  Colour left, right, fill, text;
};
// Must stay in falling order and end with 0: draw_facts() takes the first entry whose from isn't
// above the index and dereferences it unchecked. Index 4, for example, gives EPIC.
constexpr RaritySpec RARITIES[] = {
    {5, "MYTHIC", {255, 224, 71, 255}, {254, 110, 13, 255}, {61, 26, 3, 61}, {254, 146, 66, 255}},
    {3, "EPIC", {255, 76, 210, 255}, {160, 86, 242, 255}, {38, 21, 58, 61}, {202, 158, 249, 255}},
    {2, "RARE", {88, 101, 242, 255}, {45, 53, 173, 255}, {21, 24, 58, 61}, {160, 169, 250, 255}},
    {0, "COMMON", {129, 130, 138, 255}, {129, 130, 138, 255}, {38, 36, 34, 61}, {201, 202, 206, 255}},
};

// A template, because go is a plain function pointer and a lambda that captured the page couldn't
// be turned into one.
template <app::HomePage PAGE> void open_home(App& app) {
  app::open_home_page(app, PAGE);
}

// Where a badge is earned.
struct CallToAction {
  uint32_t badge;
  const char *label, *label_when_owned;
  void (*go)(App&);
};
// A badge that isn't listed here shows its text without a button.
constexpr CallToAction CALLS_TO_ACTION[] = {
    {badge_id::NITRO, "Get Nitro", "Nitro Home", open_home<app::HomePage::Nitro>},
    {badge_id::BOOSTER, "Boost a server", "Manage Boosts", [](App& app) { wishes::OpenUserSettings{"BOOSTS"}(app); }},
    {badge_id::QUESTS, "Quests Home", "Quests Home", open_home<app::HomePage::Quests>},
    {badge_id::ORBS, "Orbs Shop", "Orbs Shop", open_home<app::HomePage::Shop>},
    {badge_id::GIFTER, "Send Gift", "Send Gift", open_home<app::HomePage::Nitro>},
    {badge_id::STAFF, "Work with Us", "Work with Us",
     [](App& app) { app.ctx().open_url(std::string(discord::addresses::WEB) + "/careers"); }},
};

Rect next_row(Ui& ui, float height) {
  return ui.allocate({ui.available_width(), height}).rect;
}

// In the light theme, fill and text both come from the rarity's right colour, since the fill and
// text colours of the table are used only in the dark one.
void paint_rarity_pill(Ui& ui, const Rect& pill, const RaritySpec& rarity) {
  const auto corners = CornerRadii::same(9);
  const Colour fill = palette::current().light ? rarity.right.scaled(0.1f) : rarity.fill;
  const Colour ink = palette::legible(palette::current().light ? rarity.right : rarity.text);
  const Vec2 left{pill.min.x, pill.center().y};
  const Rect around = pill.grown(2);
  ui.painter().rect(pill, corners, fill);
  // The outline has two colours, so it is drawn twice, each time clipped to one half of the pill.
  // The clip reaches 2 beyond the pill so as not to cut the line.
  ui.painter_at({around.min, {pill.center().x, around.max.y}}).rect(pill.grown(-0.5f), corners, {}, {1, rarity.left});
  ui.painter_at({{pill.center().x, around.min.y}, around.max}).rect(pill.grown(-0.5f), corners, {}, {1, rarity.right});
  ui.painter().polygon({left + Vec2{14, -4}, left + Vec2{19, 4.5f}, left + Vec2{9, 4.5f}}, ink, {1, ink});
  // The text starts at 24, after the triangle. With 8 behind it, this makes up the 32 that
  // draw_facts() adds to the name's width.
  ui.painter().text(left + Vec2{24, 0}, LEFT_CENTER, i18n::translate(rarity.name), fonts::bold(12), ink);
}

std::vector<std::string> facts_of(const Badge& badge) {
  std::vector<std::string> facts;
  if (!badge.info_label.empty()) facts.push_back(badge.info_label);
  const BadgeTier* tier = current_tier(badge);
  // The current tier's own date comes first, then the badge's. If that yields no time, or the
  // badge isn't owned, there is no "Unlocked" line.
  const auto since = format::unix_ms_of(tier ? tier->obtained_at.value_or(badge.obtained_at) : badge.obtained_at);
  if (badge.owned && since)
    facts.push_back(
        i18n::translate_format("Unlocked {date}", {{"date", format::date(*since, format::DateLength::TwoDigitYear)}}));
  return facts;
}

// Measures first and paints second, since the row is centred as a whole. A pill of 90 and a fact
// of 100 with its 11 for the dot make 201, so painting starts 100.5 left of the middle.
void draw_facts(Ui& ui, const Badge& badge) {
  constexpr float DOT_ROOM = 11;
  const BadgeTier* tier = tier_in_view(badge);
  // The rarity of the tier in view takes precedence over the badge's.
  const uint8_t index = tier ? tier->rarity : badge.rarity;
  const RaritySpec& rarity =
      *std::ranges::find_if(RARITIES, [=](const RaritySpec& each) { return index >= each.from; });
  const std::vector<std::string> facts = facts_of(badge);
  const float pill = caption_size(ui.painter(), i18n::translate(rarity.name), fonts::bold(12)).x + 32;
  float width = pill;
  for (const std::string& fact : facts) width += text_width(ui, fact, fonts::medium(12)) + DOT_ROOM;

  Vec2 at = next_row(ui, 18).center() - Vec2{width / 2, 0};
  for (const std::string& fact : facts) {
    at.x = paint_line(ui, at, fact, fonts::medium(12), quiet_colour()).max.x + DOT_ROOM;
    // at.x is already past the gap, so half of DOT_ROOM back puts the dot in the gap's middle.
    ui.painter().rect(Rect::around(at - Vec2{DOT_ROOM / 2, 0}, {3, 3}), CornerRadii::same(1.5f), quiet_colour());
  }
  paint_rarity_pill(ui, Rect::anchored(at, {pill, 18}, LEFT_CENTER), rarity);
}

// Shows the way from the badge's present icon, at the left, to the next tier's, at the right, with
// a bar between them.
void draw_progress(Ui& ui, const Badge& badge, const BadgeProgress& progress) {
  constexpr float ICON = 35, ICON_ROOM = 47;
  const Colour ink = palette::current().text_normal;
  const Rect title = next_row(ui, 18);
  paint_line(ui, {title.min.x, title.center().y}, i18n::translate("Your progress"), fonts::medium(14), ink);
  ui.space(16);
  const Rect row = next_row(ui, ICON);
  const BadgeTier* next = find_tier(badge, badge.next_tier);
  const std::string from = icon_url(badge), to = next ? next->icon : "";
  paint_whole_image(ui, Rect::from_size(row.min, {ICON, ICON}), from);
  paint_whole_image(ui, {row.max - Vec2{ICON, ICON}, row.max}, to);

  // ICON_ROOM is the icon's 35 and a gap of 12. Where an icon is missing, the bar takes over its
  // room and runs to the edge.
  const Rect track{{row.min.x + (from.empty() ? 0 : ICON_ROOM), row.min.y + 26},
                   {row.max.x - (to.empty() ? 0 : ICON_ROOM), row.min.y + 32}};
  // Counts only the present step: from a floor of 10 to a threshold of 20, a current value of 15
  // gives 0.5. The lower limit of 1 avoids a division by zero when floor and threshold are equal.
  const double part = (progress.current - progress.floor) / std::max(progress.threshold - progress.floor, 1.);
  paint_line(ui, {track.min.x, row.min.y + 9}, progress.helper_text, fonts::medium(14), ink, track.width());
  ui.painter().rect(track, CornerRadii::same(3), palette::faint(51));
  // Progress at or below the floor paints no bar, and progress past the threshold fills it without
  // running over.
  if (part > 0)
    ui.painter().rect(Rect::from_size(track.min, {track.width() * float(std::min(part, 1.)), track.height()}),
                      CornerRadii::same(3), {88, 101, 242, 255});
  const Rect gap = next_row(ui, 33);
  ui.painter().segment({gap.min.x, gap.center().y}, {gap.max.x, gap.center().y}, {1, palette::faint(31)});
}

void draw_call_to_action(App& app, Ui& ui, const Badge& badge) {
  const Colour ink = palette::current().text_normal;
  // Without a match this is the table's end, so call may be dereferenced only where has_button is
  // true.
  const auto* call = std::ranges::find(CALLS_TO_ACTION, badge.id, &CallToAction::badge);
  const bool has_button = call != std::end(CALLS_TO_ACTION);
  const Caption caption = !has_button ? "" : badge.owned ? call->label_when_owned : call->label;
  const Vec2 size =
      has_button ? Vec2{caption_size(ui.painter(), caption.shown(), fonts::medium(14)).x + 24, 32} : Vec2{};
  // The button's width and a gap of 16 are taken off the text's width, which never goes below 40.
  // A badge without a description shows its name.
  const GalleyRef text =
      ui.painter().layout(badge.description.empty() ? badge.name : badge.description, fonts::medium(14), ink,
                          std::max(ui.available_width() - (has_button ? size.x + 16 : 0), 40.f));
  const Rect row = next_row(ui, std::max(text->rect.height(), size.y));
  ui.painter().galley({row.min.x, row.center().y - text->rect.height() / 2}, text, ink);
  const Rect button = Rect::anchored({row.max.x, row.center().y}, size, RIGHT_CENTER);
  if (!has_button || !button_at(ui, button, Id::of("badge_cta", badge.id), caption, framed_button()).clicked()) return;
  // Put off because draw_badge_page() still reads the page's state after this. The page is closed
  // before go runs, so that it doesn't lie over the place the user is sent to.
  app.later([go = call->go](App& app) {
    app.state<BadgePage>() = {};
    go(app);
  });
}

// top is the middle of the tier's upper edge. A tier that isn't owned has a pale icon, a muted
// name and a lock before its milestone.
void paint_tier(Ui& ui, Vec2 top, const BadgeTier& tier) {
  constexpr float WIDTH = 77;
  const auto& colours = palette::current();
  paint_whole_image(ui, Rect::around(top + Vec2{0, 16}, {32, 32}), tier.icon,
                    palette::WHITE.scaled(tier.owned ? 1 : 0.4f));
  ui.painter().text(top + Vec2{0, 44}, CENTER, cut_to_width(ui, tier.name, fonts::bold(12), WIDTH), fonts::bold(12),
                    tier.owned ? colours.text_normal : colours.text_muted);
  if (tier.milestone_text.empty()) return;
  const float lock = tier.owned ? 0 : 10;
  // Lock and text are centred as one: a text of 50 with the lock's 10 starts 30 left of the
  // middle, and its words 20 left.
  const float width = std::min(text_width(ui, tier.milestone_text, fonts::plain(12)) + lock, WIDTH);
  const Vec2 left = top + Vec2{-width / 2, 60};
  if (!tier.owned) paint_icon(ui.painter(), left + Vec2{4, 0}, icons::LOCK, 8, colours.text_muted);
  paint_line(ui, left + Vec2{lock, 0}, tier.milestone_text, fonts::plain(12), quiet_colour(), WIDTH - lock);
}

void draw_tiers(Ui& ui, std::span<const BadgeTier> tiers) {
  constexpr size_t IN_A_ROW = 4;
  constexpr float STEP = 81;
  ui.space(24);
  for (size_t first = 0; first < tiers.size(); first += IN_A_ROW) {
    const Rect row = next_row(ui, 88);
    const size_t count = std::min(IN_A_ROW, tiers.size() - first);
    // Centres each row by its own count: three tiers lie at -81, 0 and 81 from the middle, two at
    // -40.5 and 40.5.
    for (size_t i = 0; i < count; ++i)
      paint_tier(ui, {row.center().x + (float(i) - float(count - 1) / 2) * STEP, row.min.y}, tiers[first + i]);
  }
}

}

void draw_badge_detail(App& app, Ui& ui, const Badge& badge) {
  ui.space(40);
  paint_whole_image(ui, Rect::around(next_row(ui, 150).center(), {180, 150}), large_icon_url(badge));
  draw_badge_title(ui, badge_title(badge), {24, FontFamily::named("ginto-700i")}, palette::current().header_primary,
                   26);
  ui.space(5);
  draw_facts(ui, badge);
  ui.space(24);
  const Frame card{.inner = Margin::same(16), .corners = CornerRadii::same(12), .fill = palette::faint(20)};
  card.show(ui, [&](Ui& ui) {
    // Progress without a helper text is left out, bar included.
    if (badge.progress && !badge.progress->helper_text.empty()) draw_progress(ui, badge, *badge.progress);
    draw_call_to_action(app, ui, badge);
    if (!badge.tiers.empty()) draw_tiers(ui, badge.tiers);
  });
  ui.space(24);
}

}
