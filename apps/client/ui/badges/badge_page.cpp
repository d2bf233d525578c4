/*
 * Runs the badge page, a popout with the badges at the left and the selected one's details at the
 * right. The mode in the shared BadgePage state decides what a frame draws: nothing, this panel,
 * or the customiser. open_badge_page() fills that state, clicks in the grid change its selection,
 * and draw_badge_page() loads the list, draws, and then marks a newly selected badge as seen.
 */
#include "ui/badges/badge_page.h"

#include <algorithm>

#include "app/pages.h"
#include "discord/routes/profiles.h"
#include "local/remembered_lists.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/badges/badge_card.h"
#include "ui/badges/page_state.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/whole_image.h"

namespace ui::badges {
namespace {

using Badges = std::vector<const Badge*>;

constexpr Vec2 PANEL{680, 560};
constexpr float SIDEBAR = 264, FOOT = 64;
constexpr size_t COLUMNS = 4;

// Only the ids 18 to 21 can count as new, and only until they have been selected once.
bool is_new(const BadgePage& page, uint32_t id) {
  return id >= 18 && id <= 21 && !page.seen.contains(id);
}

// A badge that isn't owned shows the tier that would come next.
std::string tile_icon(const Badge& badge) {
  if (badge.owned) return icon_url(badge);
  const BadgeTier* tier = tier_in_view(badge);
  // A tier without an icon falls back to the badge's own.
  return tier && !tier->icon.empty() ? tier->icon : badge.icon;
}

void draw_badge_grid(Ui& ui, BadgePage& page, const Badges& badges) {
  if (badges.empty()) return;
  // Rounds up: 5 badges in 4 columns give (5 + 3) / 4 = 2 rows. The height below leaves out the
  // gap after the last row.
  const float rows = float((badges.size() + COLUMNS - 1) / COLUMNS);
  const Vec2 corner = ui.allocate({ui.available_width(), rows * TILE_STEP - (TILE_STEP - TILE)}).rect.min;
  for (size_t i = 0; i < badges.size(); ++i) {
    const Badge& badge = *badges[i];
    const Rect tile = tile_at(corner, i, COLUMNS);
    const IconLook look{.name = badge.name,
                        .fill = framed_button().fill,
                        .radius = 8,
                        .line = {1, page.selected == badge.id ? Colour{116, 135, 248, 255} : palette::faint(10)}};
    // The button has no glyph and draws only the tile. The badge's picture and the dot are painted
    // over it afterwards.
    if (icon_button_at(ui, tile.grown(-1), Id::of("badge_tile", badge.id), "", look).clicked())
      page.selected = badge.id;
    paint_whole_image(ui, Rect::around(tile.center(), {24, 24}), tile_icon(badge));
    if (is_new(page, badge.id))
      ui.painter().rect(Rect::around({tile.max.x - 8, tile.min.y + 8}, {6, 6}), CornerRadii::same(3),
                        {88, 101, 242, 255});
  }
}

void draw_lists(Ui& ui, BadgePage& page, const app::Loaded<BadgeList>& list) {
  const auto& colours = palette::current();
  ui.space(24);
  label(ui, "Your badges", fonts::bold(20), colours.header_primary);
  ui.space(8);
  label(ui, "Browse your badges and discover new ones you can unlock.", fonts::medium(14), quiet_colour());
  ui.space(24);
  if (not_loaded(ui, list)) return;
  // These point into the loaded list, so they mustn't be kept beyond this call.
  Badges owned, available;
  // A badge that is neither owned nor earnable is left out of both grids.
  for (const Badge& badge : list->badges)
    if (badge.owned || badge.is_earnable) (badge.owned ? owned : available).push_back(&badge);
  // With nothing selected, the first owned badge is chosen, or else the first available one. The
  // details are drawn after the lists, so they show it in the same frame.
  if (const Badges& first = owned.empty() ? available : owned; !page.selected && !first.empty())
    page.selected = first[0]->id;
  if (owned.empty()) label(ui, "You don't have any badges yet.", fonts::plain(14), colours.text_muted);
  draw_badge_grid(ui, page, owned);
  if (!available.empty()) {
    ui.space(24);
    label(ui, "Available to unlock", fonts::medium(14), colours.text_normal);
    ui.space(12);
    draw_badge_grid(ui, page, available);
  }
  ui.space(16);
}

// Each side gets a child of its own with its own scroll id, so the lists and the details scroll
// apart.
void draw_scrolled(Ui& ui, const Rect& room, const char* id, Body body) {
  const Frame padding{.inner = {24, 20, 0, 0}};
  ui.child({.rect = room, .layout = Layout::column()}, [&](Ui& ui) {
    ui.spacing() = {};
    ScrollArea{.id = Id::of(id), .shrink_y = false}.show(ui, [&](Ui& ui) { padding.show(ui, body); });
  });
}

void draw_badges_panel(App& app, Ui& ui, const app::Loaded<BadgeList>& list) {
  const auto& colours = palette::current();
  auto& page = app.state<BadgePage>();
  const Vec2 room = ui.ctx().screen_rect().size() - Vec2{16, 16};
  const Rect panel = ui.allocate({std::min(PANEL.x, room.x), std::min(PANEL.y, room.y)}).rect;
  const Rect detail{{panel.min.x + SIDEBAR + 1, panel.min.y}, panel.max};
  // The foot lies outside the scrolled lists, which end just above it, so its button stays in
  // view.
  const Rect foot{{panel.min.x, panel.max.y - FOOT}, {panel.min.x + SIDEBAR, panel.max.y}};
  ui.painter().rect(detail, {.ne = 12, .se = 12}, colours.bg_primary);
  ui.painter().segment(foot.min - Vec2{0, 0.5f}, {foot.max.x, foot.min.y - 0.5f}, {1, palette::faint(31)});

  draw_scrolled(ui, {panel.min, {foot.max.x, foot.min.y - 1}}, "badge_lists",
                [&](Ui& ui) { draw_lists(ui, page, list); });
  if (button_at(ui, foot.grown(-16), Id::of("badge_customise"), "Customise Your Badges", framed_button()).clicked())
    page.mode = BadgePage::Customising;
  // The badge is looked up by id in each frame. Until the list has loaded, or if the id isn't in
  // it, the right side stays empty.
  if (const Badge* badge = list && page.selected ? find_badge(list->badges, *page.selected) : nullptr)
    draw_scrolled(ui, detail, "badge_detail", [&](Ui& ui) { draw_badge_detail(app, ui, *badge); });
  // Comes after the details, so that the cross lies over them.
  const Rect cross = Rect::from_size({panel.max.x - 48, panel.min.y + 16}, {32, 32});
  if (close_button_at(ui, cross, Id::of("badge_close"), {.glyph = 16, .radius = 8}).clicked()) popout::close(ui);
}

}

// Fills row by row: number 5 with 4 columns has remainder 1 and quotient 1, which is the second
// tile of the second row.
Rect tile_at(Vec2 corner, size_t number, size_t columns) {
  return Rect::from_size(corner + Vec2{float(number % columns), float(number / columns)} * TILE_STEP, {TILE, TILE});
}

ButtonLook framed_button() {
  return {.bold = false,
          .fill = Shades{palette::faint(31), palette::faint(41)},
          .ink = palette::current().header_primary,
          .line = {1, palette::faint(10)}};
}

void open_badge_page(App& app, std::optional<uint32_t> selected) {
  auto& page = app.state<BadgePage>();
  // A call while the page is open does nothing, so it can't drop the selection or end customising.
  if (page.mode != BadgePage::Closed) return;
  page = {BadgePage::Browsing, selected, remembered_lists::seen_badges()};
  app::reload(app, routes::badges({}));  // another device may have arranged them
}

void draw_badge_page(App& app, Context& ctx) {
  auto& page = app.state<BadgePage>();
  if (page.mode == BadgePage::Closed) return;
  const auto list = app::load(app, routes::badges({}));
  // The customiser gets an empty span until the list has loaded. The span points into list, so it
  // is good only for this call.
  if (page.mode == BadgePage::Customising)
    return draw_customiser(app, ctx, list ? std::span<const Badge>(list->badges) : std::span<const Badge>());

  const popout::Popout panel{.id = "badge_page", .side = popout::Side::Centre, .frame = frames::dialog(), .dim = 160};
  // Closing empties the selection too, so the step below is then skipped.
  if (!popout::show(ctx, panel, [&](Ui& ui) { draw_badges_panel(app, ui, list); })) page = {};
  // Runs after drawing, and also for a badge that draw_lists() selected by itself. Once the id is
  // in seen, is_new() is false, so the list is saved once for a badge and not in each frame.
  if (page.selected && is_new(page, *page.selected)) {
    page.seen.insert(*page.selected);
    remembered_lists::save_seen_badges(page.seen);
  }
}

}
