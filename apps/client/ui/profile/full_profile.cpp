/*
 * Draws the body of the full profile: the ground and its edges, a scrolling card at the left, and
 * at the right a row of tabs above the chosen section. The tabs are worked out afresh on each
 * call. The caller's `section` is first corrected against them, then changed by a click, and then
 * used for the contents, so a click takes effect in the same pass.
 */
#include "ui/profile/full_profile.h"

#include <algorithm>
#include <vector>

#include "style/colour_math.h"
#include "ui/profile/full_profile_tabs.h"
#include "ui/profile/header/profile_banner.h"
#include "ui/profile/header/profile_effect.h"
#include "ui/profile/profile_card.h"
#include "ui/profile/sections/connections_section.h"
#include "ui/profile/sections/games_card.h"
#include "ui/profile/sections/mutual_lists.h"
#include "ui/profile/sections/note.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/popout.h"

namespace ui::profile {
namespace {

// The shadow goes first, so that the body covers all of it but what sticks out. Only a themed
// profile gets the fading ground and the banner behind it; the others get a plain fill.
void paint_background(Ui& ui, const ShownPerson& shown, const Rect& body, float radius) {
  constexpr float FADE = 300;
  const auto& colours = palette::current();
  ui.painter().shadow(body.moved({0, 8}), CornerRadii::same(radius), {.blur = 24, .colour = palette::black(140)});
  if (shown.theme) {
    const Theme& theme = *shown.theme;
    const Colour ground = colour_math::theme_surface(theme.primary, theme.accent, theme.dark);
    ui.painter().add(fading_shape(body, radius, FADE, colour_math::mix_toward(ground, theme.dark, 0.8f),
                                  colour_math::mix_toward(ground, theme.dark, 0.2f)));
    paint_banner_backdrop(ui, shown, body, radius);
  } else {
    ui.painter().rect(body, CornerRadii::same(radius), colours.bg_primary);
  }
}

// Paints the edges of the profile, except where it reaches the window's own.
void paint_edges(Painter& painter, const Rect& body, const FullProfilePlan& plan) {
  const LineStyle line{1, palette::faint(41)};
  const auto [min, max] = body.grown(-0.5f);
  // A window that is both narrow and low gets no line. One that is only low gets the left and
  // right sides, since top and bottom lie on the window's own edges.
  if (!plan.is_narrow && !plan.is_low) {
    painter.rect(body.grown(-1), CornerRadii::same(plan.radius - 1), {}, line);
  } else if (!plan.is_narrow) {
    for (const float x : {min.x, max.x}) painter.segment({x, min.y}, {x, max.y}, line);
  } else if (!plan.is_low) {
    for (const float y : {min.y, max.y}) painter.segment({min.x, y}, {max.x, y}, line);
  }
}

void draw_card_column(App& app, Ui& ui, const ShownPerson& shown, const Rect& column, float below) {
  constexpr float RADIUS = 16;
  ui.child({.rect = column}, [&](Ui& ui) {
    const ScrollArea area{
        .id = Id::of("full_profile_card", shown.id()), .max_size = column.size(), .bars = ScrollArea::Hidden};
    area.show(ui, [&](Ui& ui) {
      ui.spacing() = {};
      // The card's height is known only once its contents are laid out, so a place is reserved
      // here and filled below. Painted afterwards, the background would cover the contents.
      const size_t behind = ui.painter().reserve();
      const Response card = ui.scope([&](Ui& ui) {
        draw_card(app, ui, shown, {.width = column.width()});
        Frame{.inner = {.left = 32, .right = 24, .bottom = 32}}.show(ui, [&](Ui& ui) {
          // The frame's insets of 32 and 24 make up the 56, so both together are as wide as the
          // column.
          ui.set_width(column.width() - 56);
          ui.spacing() = {};
          draw_connections(app, ui, shown);
          if (!shown.is_me) draw_note(app, ui, shown);
        });
      });
      draw_profile_effect(app, ui, shown, card.rect);
      const auto corners = CornerRadii::same(RADIUS);
      if (shown.theme)
        ui.painter().set(behind, framed_card_shape(card.rect, shown.theme, {.corners = corners, .band = 140}));
      else
        ui.painter().set(
            behind, {drawcore::shape::RectangleSpec{
                        .rect = card.rect, .corners = corners, .fill = shown.behind, .line = {1, palette::faint(20)}}});
      // Inside the scroll area, because the column runs down to the body's edge: the gap appears
      // at the end of scrolling.
      ui.space(below);
    });
  });
}

bool close_button(Ui& ui, Vec2 corner) {
  const Colour ink = palette::current().header_primary;
  const IconLook look{.fill = Shades{palette::faint(31), palette::faint(51)}, .ink = Shades{ink, ink}, .radius = 8};
  return close_button_at(ui, Rect::from_size(corner, {32, 32}), Id::of("full_profile_close"), look).clicked();
}

std::vector<ProfileTab> tabs_of(const ShownPerson& shown) {
  std::vector<ProfileTab> tabs;
  // Board comes first, so a profile with games opens on it when no section was asked for.
  if (shown.profile && has_games(*shown.profile))
    tabs.push_back({Section::Board, std::string(i18n::translate("Board"))});
  // Added without a condition, so the list is never empty and `correct` can take its front.
  tabs.push_back({Section::Activity, std::string(i18n::translate("Activity"))});
  if (shown.is_me || !shown.profile) return tabs;
  const size_t friends = mutual_friends(*shown.profile), servers = shown.profile->mutual_guilds.size();
  tabs.push_back(
      {Section::MutualFriends, count_label(friends, "No Mutual Friends", "1 Mutual Friend", "{n} Mutual Friends")});
  tabs.push_back(
      {Section::MutualServers, count_label(servers, "No Mutual Servers", "1 Mutual Server", "{n} Mutual Servers")});
  return tabs;
}

// Replaces a section that has no tab, but only once the profile is loaded: until then, the tab may still appear.
void correct(std::optional<Section>& section, const std::vector<ProfileTab>& tabs, bool is_loaded) {
  if (!is_loaded || (section && std::ranges::count(tabs, *section, &ProfileTab::section) > 0)) return;
  // A section that was asked for but has no tab, such as MutualServers on one's own profile,
  // becomes Activity. With none asked for, the first tab is taken.
  section = section ? Section::Activity : tabs.front().section;
}

}

void draw_full_profile_body(App& app, Ui& ui, const ShownPerson& shown, const FullProfilePlan& plan,
                            std::optional<Section>& section) {
  constexpr float BESIDE_CARD = 32, TAB_ROW = 30, BELOW_TABS = 18;
  const Rect body = ui.allocate(plan.size).rect;
  paint_background(ui, shown, body, plan.radius);
  paint_edges(ui.painter(), body, plan);
  const Vec2 corner = body.min + Vec2{plan.margin, plan.top + plan.margin};
  const Rect card{corner, {corner.x + plan.card_width, body.max.y}};
  draw_card_column(app, ui, shown, card, plan.margin);

  const std::vector<ProfileTab> tabs = tabs_of(shown);
  // While the profile loads, `section` can stay empty: no tab is marked then, and the contents
  // fall back to Activity.
  correct(section, tabs, !shown.is_loading());
  const float left = card.max.x + BESIDE_CARD, right = body.max.x - plan.margin;
  const float top = card.min.y + 20;
  ui.child({.rect = Rect{{left, top}, {right, top + TAB_ROW}}, .layout = Layout::row()},
           [&](Ui& ui) { draw_tabs(ui, shown.colours, tabs, section); });
  ui.painter().segment({left, top + TAB_ROW - 0.5f}, {right, top + TAB_ROW - 0.5f}, {1, palette::current().border});

  const Rect contents{{left, top + TAB_ROW + BELOW_TABS}, {right, body.max.y - 16}};
  ui.child({.rect = contents}, [&](Ui& ui) {
    // The section is part of the id, so that each tab has a scroll position of its own.
    const ScrollArea area{.id = Id::of("full_profile_tab", shown.id(), section.value_or(Section::Activity)),
                          .max_size = contents.size(),
                          .shrink_y = false};
    area.show(ui, [&](Ui& ui) { draw_section(app, ui, shown, section.value_or(Section::Activity)); });
  });
  // A button 32 wide that starts 40 from the right edge leaves a gap of 8.
  if (close_button(ui, {body.max.x - 40, body.min.y + 8 + plan.top})) popout::close(ui);
}

}
