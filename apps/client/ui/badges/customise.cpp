/*
 * Draws the window where the user reorders and hides badges, and sends the result. Every frame
 * builds a working order from the loaded list and the draft kept in the page state; drags and the
 * menu change that order, and it is stored again as a draft only if it differs from the service's.
 * While there is a draft, a bar offers to save or reset it, and dismissing the window doesn't
 * clear the state. A successful save is applied to the loaded list, which makes the difference,
 * and with it the bar, disappear.
 */
#include <algorithm>
#include <cmath>

#include "app/forms.h"
#include "app/pages.h"
#include "app/toasts.h"
#include "discord/routes/profiles.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/badges/badge_card.h"
#include "ui/badges/page_state.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/menu.h"
#include "ui/widgets/whole_image.h"

namespace ui::badges {
namespace {

constexpr float WIDTH = 328;
constexpr size_t COLUMNS = 6;

// One frame of the window.
struct Customiser {
  BadgePage& page;
  std::span<const Badge> badges;
  // Initialised in order of declaration: saved needs badges, and order needs saved. The merge
  // takes the arrangement the draft was made against, the draft and the present one, so that a
  // change from another device isn't undone by the draft.
  BadgeOrder saved = BadgeOrder::of(badges), order = page.edited ? merged(page.saved, *page.edited, saved) : saved;
  // Set by draw_body before it draws tiles, because follow_drag measures the places from it.
  Vec2 corner{};
  size_t pinned = 0;  // tiles before those that can be moved

  void draw_body(Ui&);
  void draw_tile(Ui&, const Badge&, const Rect&);
  void follow_drag(Ui&, const Badge&, const Response&);
  void draw_menu(Context&);
};

void save(App& app) {
  auto& page = app.state<BadgePage>();
  // Checked again because the bar only queues this call, and the draft may be gone by the time it
  // runs.
  if (!page.edited) return;
  const auto route = routes::arrange_badges(page.saved, *page.edited);
  // The answer is applied from a copy of what was sent, as the draft in the page can change while
  // the request is under way.
  app::send<BadgePage>(app, route, [sent = *page.edited](App& app, BadgePage*, const ApiResult<void>& answer) {
    // Returning here leaves the draft alone, so the user can try again.
    if (app::failed(app, answer, "Couldn't save your badges: {e}")) return;
    app::toast(app, "Badges saved.");
    // Updating the loaded list at once makes the next frame find the draft equal to it, without
    // waiting for the reload.
    if (BadgeList* list = app::find_loaded(app, routes::badges({}))) sent.apply(list->badges);
    app::reload(app, routes::badges({}));
  });
}

void paint_tile(Ui& ui, const Rect& tile, const Badge& badge, Colour fill, bool is_large, bool is_hidden) {
  // Only the painting grows, from 48 to 52 for a large tile; the area that takes the pointer stays
  // the same.
  ui.painter().rect(tile.grown(is_large ? 2 : 0), CornerRadii::same(8), fill, {1, palette::faint(10)});
  paint_whole_image(ui, Rect::around(tile.center(), is_large ? Vec2{30, 30} : Vec2{28, 28}), icon_url(badge),
                    palette::WHITE.scaled(is_hidden ? 0.3f : 1));
  if (is_hidden) paint_icon(ui.painter(), tile.min + Vec2{34, 14}, icons::SPOILER, 20, palette::current().text_normal);
}

void Customiser::follow_drag(Ui& ui, const Badge& badge, const Response& tile) {
  const Vec2 pointer = tile.pointer_pos().value_or(tile.rect.center());
  // Remembers where within the tile it was grabbed, so that the ghost doesn't jump to put its
  // corner under the pointer.
  if (tile.drag_started()) page.grabbed_at = pointer - tile.rect.min;
  if (tile.drag_stopped()) {
    // Places count only the tiles that can be moved. With Staff pinned, place 0 is tile number 1.
    const auto distance = [&](size_t place) {
      const Vec2 way = tile_at(corner, pinned + place, COLUMNS).center() - pointer;
      return std::hypot(way.x, way.y);
    };
    size_t nearest = 0;
    // Only shown badges are compared, so a drop over a hidden one or outside the grid goes to the
    // closest shown place. The dragged badge is itself shown, so there is at least one place; in a
    // tie the earlier wins.
    for (size_t place = 1; place < order.shown_ids().size(); ++place)
      if (distance(place) < distance(nearest)) nearest = place;
    return order.drop(badge.id, nearest);
  }
  tile.cursor(CursorShape::Grabbing);
  ui.painter().rect(tile.rect, CornerRadii::same(8), {}, {1, palette::faint(40)});
  // Not interactable, or it would lie between the pointer and the tiles.
  const Area ghost{
      .id = Id::of("badge_ghost"), .order = Order::Tooltip, .pos = pointer - page.grabbed_at, .interactable = false};
  ghost.show(ui.ctx(), [&](Ui& ui) {
    paint_tile(ui, ui.allocate({TILE, TILE}).rect, badge, palette::current().bg_window, true, false);
  });
}

void Customiser::draw_tile(Ui& ui, const Badge& badge, const Rect& rect) {
  const auto& colours = palette::current();
  // Staff and hidden badges can't be dragged, but a click still opens their menu.
  const bool is_hidden = order.is_hidden(badge.id), is_movable = !is_hidden && badge.id != badge_id::STAFF;
  const Response tile =
      ui.interact(rect, Id::of("badge_ctile", badge.id), is_movable ? Sense::click_and_drag() : Sense::clicks());
  tile.describe(WidgetNode::Button, badge.name);
  // The frame of the release has to reach follow_drag too, since the drop happens there. Returning
  // skips the hover look and the menu.
  if (tile.dragged() || tile.drag_stopped()) return follow_drag(ui, badge, tile);
  if (is_movable) tile.cursor(CursorShape::Grab);

  const Rect more = Rect::around({rect.max.x - 6, rect.min.y + 6}, {24, 24});
  const PointerState& pointer = ui.input().pointer;
  // A drag that began elsewhere doesn't light up the tiles it crosses. A press that began on this
  // tile or its button does keep it lit, so the button is still there when the press is released.
  const bool is_passed_by_drag = pointer.any_down() && pointer.press_origin &&
                                 !rect.grown(2).contains(*pointer.press_origin) &&
                                 !more.contains(*pointer.press_origin);
  const bool is_pointed_at = !is_passed_by_drag && (ui.pointer_over(rect.grown(2)) || ui.pointer_over(more));
  const bool is_hot = is_pointed_at || tile.has_focus() || (page.menu && page.menu->first == badge.id);
  paint_tile(ui, rect, badge, palette::faint(31), is_hot, is_hidden);
  const IconLook look{
      .glyph = 12, .name = "More", .fill = Shades{colours.bg_selected, colours.bg_selected}, .radius = 12};
  // The button exists only under the pointer; from the keyboard, pressing the tile itself opens
  // the same menu.
  const bool wants_more =
      is_pointed_at && icon_button_at(ui, more, Id::of("badge_ctile_more", badge.id), icons::MORE, look).clicked();
  if (wants_more || tile.clicked()) page.menu = {badge.id, more.center()};
}

void Customiser::draw_body(Ui& ui) {
  const auto& colours = palette::current();
  ui.spacing() = {};
  const Rect head = ui.allocate({WIDTH, 20}).rect;
  paint_icon(ui.painter(), head.min + Vec2{8, 10}, icons::NITRO, 16, colours.text_normal);
  paint_fitted_caption(ui, head.min + Vec2{20, 10}, LEFT_CENTER, i18n::translate("Customise your badges"),
                       fonts::bold(16), colours.header_primary, WIDTH - 20);
  ui.space(4);
  label(ui, "Drag to reorder and hide the ones that you don’t want others to see.", fonts::plain(12), quiet_colour());
  ui.space(16);

  // A copy of the order: a drop changes the order in the middle of the loop below, and the tiles
  // move only in the next frame. Staff comes first, then the shown badges, then the hidden ones.
  std::vector<uint32_t> ids;
  if (const Badge* staff = find_badge(badges, badge_id::STAFF); staff && staff->owned) ids.push_back(staff->id);
  pinned = ids.size();
  for (const auto& run : {order.shown_ids(), order.hidden_ids()}) ids.insert(ids.end(), run.begin(), run.end());
  // Rounds up, with at least one row even without badges. Seven ids give (7 + 5) / 6 = 2 rows, and
  // a height of 2 * 56 - 8 = 104.
  const size_t rows = std::max<size_t>((ids.size() + COLUMNS - 1) / COLUMNS, 1);
  corner = ui.allocate({WIDTH, float(rows) * TILE_STEP - (TILE_STEP - TILE)}).rect.min;
  for (size_t i = 0; i < ids.size(); ++i)
    if (const Badge* badge = find_badge(badges, ids[i])) draw_tile(ui, *badge, tile_at(corner, i, COLUMNS));
  ui.space(16);
  if (button_at(ui, ui.allocate({WIDTH, 32}).rect, Id::of("badge_view"), "View Badges", framed_button()).clicked())
    page.mode = BadgePage::Browsing;
}

void Customiser::draw_menu(Context& ctx) {
  enum Choice { Nothing, Details, ToFront, ToBack, Toggle };
  // Null also if the badge has left the list while its menu was open.
  const Badge* badge = page.menu ? find_badge(badges, page.menu->first) : nullptr;
  if (!badge) return;
  const bool is_hidden = order.is_hidden(badge->id), is_staff = badge->id == badge_id::STAFF;
  // The reason a badge can't be hidden also disables the last item and becomes its tooltip. Nitro
  // can still be moved, Staff can't.
  const char* always = is_staff                       ? "Badge is always visible and appears first"
                       : badge->id == badge_id::NITRO ? "Badge is always visible"
                                                      : "";
  std::vector<menu::Item<Choice>> items{
      {.label = badge->name, .enabled = false},
      {.label = "View Badge Details", .action = Details, .icon = icons::MODERATORS_ONLY},
      {.label = "Move to Front", .action = ToFront, .icon = icons::TO_FRONT, .enabled = !is_hidden && !is_staff},
      {.label = "Move to Back", .action = ToBack, .icon = icons::TO_BACK, .enabled = !is_hidden && !is_staff},
      {.label = is_hidden ? "Show Badge" : "Hide Badge",
       .action = Toggle,
       .icon = is_hidden ? icons::SHOW : icons::SPOILER,
       .enabled = !*always}};
  items.back().tooltip = always;
  const auto outcome = menu::show(ctx, {.id = "badge_menu", .at = page.menu->second}, items);
  if (!outcome.open) page.menu.reset();
  if (outcome.chosen == ToFront) order.move_to_front(badge->id);
  if (outcome.chosen == ToBack) order.move_to_back(badge->id);
  if (outcome.chosen == Toggle) order.toggle_hidden(badge->id);
  if (outcome.chosen != Details) return;
  page.mode = BadgePage::Browsing;
  page.selected = badge->id;
}

void draw_unsaved_bar(App& app, Context& ctx, BadgePage& page) {
  const Rect screen = ctx.screen_rect();
  const Area area{.id = Id::of("badge_unsaved"),
                  .order = Order::Foreground,
                  .pos = Vec2{screen.center().x, screen.max.y - 20},
                  .pivot = CENTER_BOTTOM};
  const Response shown = area.show(ctx, [&](Ui& ui) {
    frames::popout(10).show(ui, [&](Ui& ui) {
      ui.sized({std::min(screen.width() - 40, 700.f) - 20, 34}, Layout::row_from_right(), [&](Ui& ui) {
        const Rect bar = ui.max_rect();
        if (button(ui, "Save Changes",
                   {.kind = ButtonKind::Confirm, .busy = page.opening.is_sending(), .min_size = {64, 32}})
                .clicked())
          app.later(save);
        // Ignored while a save is under way. Without a draft, the next frame starts from the
        // service's order again.
        if (text_link(ui, "Reset").clicked() && !page.opening.is_sending()) page.edited.reset();
        // The row fills from the right, so the cursor marks where the buttons end and the caption
        // gets what is left.
        paint_fitted_caption(ui, {bar.min.x + 6, bar.center().y}, LEFT_CENTER,
                             i18n::translate("Careful — you have unsaved changes!"), fonts::medium(16),
                             palette::current().header_primary, ui.cursor().x - bar.min.x - 6);
      });
    });
  });
  // Raised in every frame it is drawn, so that the window and its dimming don't cover it.
  ctx.move_to_top(shown.layer);
}

}

void draw_customiser(App& app, Context& ctx, std::span<const Badge> badges) {
  auto& page = app.state<BadgePage>();
  Customiser customiser{page, badges};
  const popout::Popout window{.id = "badge_customise",
                              .side = popout::Side::Centre,
                              .width = WIDTH + 32,
                              .frame = frames::dialog(16),
                              .dim = 160};
  const bool stays = popout::show(ctx, window, [&](Ui& ui) { customiser.draw_body(ui); });
  // Must come before the comparison below, or what was chosen in the menu would be lost with this
  // frame's order.
  customiser.draw_menu(ctx);
  // Stored together with the draft, as the next frame's merge takes this as the draft's starting
  // point. Moving a badge and moving it back leaves no draft.
  page.saved = customiser.saved;
  page.edited = customiser.order == customiser.saved ? std::nullopt : std::optional(customiser.order);
  if (page.edited)
    draw_unsaved_bar(app, ctx, page);
  else if (!stays)
    page = {};
}

}
