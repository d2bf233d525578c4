/*
 * Runs the dragging of servers and folders in the rail. run_drag() is called with the current
 * frame's marks: it picks up the taken item, draws its ghost and the drop indicator while the
 * pointer is held, and on release hands the move to later(). find_drop() turns a height in the
 * rail into a placement next to or inside a target. The RailDrag in the app's state carries the
 * drag from frame to frame, and an item of kind Nothing means that there is none.
 */
#include "ui/sidebar/rail_drag.h"

#include <algorithm>

#include "media/image_addresses.h"
#include "store/guilds.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/guild_menu/server_moves.h"
#include "ui/sidebar/rail_items.h"
#include "ui/sidebar/rail_tiles.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/squircle.h"

namespace ui::sidebar {
namespace {

struct RailDrag {
  Dragged item;
  RailMarks seen;  // from the last frame of the drag, as the rail may scroll meanwhile
};

bool is_still_there(const store::Store& store, const Dragged& item) {
  if (item.kind == Dragged::Server) return store::guild(store, {item.id});
  return find_rail_folder(store, item.id);
}

// Chooses by the distance from the tile's top. On a server, 12 gives before and 30 gives after. On
// a closed folder, less than 10 is before, 10 to 30 is into, and more is after. Dropping a server
// on itself gives nothing.
std::optional<Drop> drop_server(uint64_t dragged, const DropTarget& target, float below_top) {
  const Rect tile = tile_of(target.place);
  switch (target.kind) {
  case DropTarget::Server:
    if (target.id == dragged) return {};
    return Drop{below_top < 20 ? Placement::BeforeGuild : Placement::AfterGuild, target.id, tile};
  case DropTarget::Folder:
    if (below_top < 10) return Drop{Placement::BeforeFolder, target.id, tile};
    return Drop{below_top > 30 ? Placement::AfterFolder : Placement::IntoFolder, target.id, tile};
  case DropTarget::OpenFolder:
    break;
  }
  // The tile of an open folder has its servers below it, so its lower part means the place before
  // the first of them. If that is the dragged server, it is already there.
  if (below_top < 20) return Drop{Placement::BeforeFolder, target.id, tile};
  if (target.first_guild == dragged) return {};
  return Drop{Placement::BeforeGuild, target.first_guild, tile};
}

// A folder cannot go into another one, so a folder's whole block counts as one target, split at
// its middle. Blocks are tried before single tiles.
std::optional<Drop> drop_folder(uint64_t dragged, const RailMarks& marks, float y) {
  for (const FolderBlock& block : marks.folders) {
    if (y < block.outer.min.y || y >= block.outer.max.y) continue;
    if (block.id == dragged) return {};
    const Rect indicator = Rect::around(block.inner.center(), {TILE, block.inner.height()});
    return Drop{y < block.outer.center().y ? Placement::BeforeFolder : Placement::AfterFolder, block.id, indicator};
  }
  for (const DropTarget& target : marks.targets) {
    if (y < target.place.min.y || y >= target.place.max.y) continue;
    if (target.kind != DropTarget::Server) return {};
    // The dragged id belongs to a folder, so 0 is passed in order that no server is taken for the
    // dragged one.
    return drop_server(0, target, y - target.place.min.y);
  }
  return {};
}

void paint_indicator(Painter& painter, const Drop& drop) {
  const Colour colour = palette::current().accent;
  if (drop.placement == Placement::IntoFolder)
    return painter.rect(drop.indicator.grown(4), CornerRadii::same(16), {}, {2, colour});
  const bool before = drop.placement == Placement::BeforeFolder || drop.placement == Placement::BeforeGuild;
  // The bar lies in the gap beside the tile, its middle 4 away from the edge.
  const float y = before ? drop.indicator.min.y - 4 : drop.indicator.max.y + 4;
  painter.rect(Rect::around({drop.indicator.center().x, y}, {TILE, 4}), CornerRadii::same(2), colour);
}

// The item must still exist, as both lookups are dereferenced. run_drag() checks that earlier in
// the same frame.
void paint_ghost(Ui& ui, const store::Store& store, const Dragged& item, const Rect& tile) {
  const auto& colours = palette::current();
  if (item.kind == Dragged::Folder) {
    const Colour colour = folder_colour(*find_rail_folder(store, item.id));
    paint_squircle(ui.painter(), tile, colour.scaled(0.4f));
    return paint_icon(ui.painter(), tile.center(), icons::FOLDER, 22, colour);
  }
  const Guild& guild = *store::guild(store, {item.id});
  const std::string icon = media::guild_icon_url(guild, icon_pixels(ui, TILE));
  // Falls through to the initials when there is no icon or its image could not be painted.
  if (!icon.empty() && paint_squircle_image(ui, tile, icon)) return;
  paint_squircle(ui.painter(), tile, colours.accent);
  paint_initials(ui, tile.center(), initials(guild.name), fonts::medium(16), palette::WHITE);
}

// The dragged server or folder follows the pointer, above everything else.
void draw_ghost(Ui& ui, const store::Store& store, const Dragged& item, Vec2 pointer) {
  // Not interactable, so that the ghost under the pointer does not catch what is meant for the
  // rail.
  const Area area{.id = Id::of("rail_ghost"),
                  .order = Order::Foreground,
                  .pos = pointer - Vec2{TILE / 2, TILE / 2},
                  .interactable = false};
  area.show(ui.ctx(), [&](Ui& ui) {
    const Rect tile = ui.allocate({TILE, TILE}).rect;
    ui.painter().multiply_opacity(0.8f);
    paint_ghost(ui, store, item, tile);
  });
}

// Gives the step to scroll, negative towards the top and growing with the depth into the edge
// zone. With the viewport's top at 0, a y of 10 gives -30 / 4 = -7.5, and from 0 upwards it stays
// at -10.
float scroll_near_edge(float y, const Rect& viewport) {
  constexpr float MOST = 40;
  if (const float above = viewport.min.y + 40 - y; above > 0) return -std::min(above, MOST) / 4;
  if (const float below = y - (viewport.max.y - 56); below > 0) return std::min(below, MOST) / 4;
  return 0;
}

void move(App& app, const Dragged& item, const Drop& drop) {
  if (item.kind == Dragged::Server)
    guild_menu::move_server(app, {item.id}, drop.placement, drop.target);
  else
    guild_menu::move_folder(app, int64_t(item.id), drop.placement, drop.target);
}

}

bool is_dragging(App& app) {
  return app.state<RailDrag>().item.kind != Dragged::Nothing;
}

std::optional<Drop> find_drop(const Dragged& item, const RailMarks& marks, float y) {
  if (item.kind == Dragged::Folder) return drop_folder(item.id, marks, y);
  // The lower bound is included and the upper one is not, so tiles that touch never both claim a
  // height.
  for (const DropTarget& target : marks.targets)
    if (y >= target.place.min.y && y < target.place.max.y) return drop_server(item.id, target, y - target.place.min.y);
  return {};
}

float run_drag(App& app, Ui& ui, const RailMarks& marks, const Rect& viewport) {
  // Binds by reference, so assignments to item and seen change the stored drag.
  auto& [item, seen] = app.state<RailDrag>();
  if (item.kind == Dragged::Nothing) item = marks.taken;
  if (item.kind == Dragged::Nothing) return 0;

  const PointerDrag pointer = pointer_drag(ui.input());
  // Ends the drag without a move when the pointer is gone, the drag was cancelled or the item has
  // left the store.
  if (!pointer.pos || pointer.cancelled || !is_still_there(app.store(), item)) {
    item = {};
    return 0;
  }
  // Keeps frames coming while the pointer is still, so that scrolling at the edge goes on.
  ui.ctx().request_redraw();
  // Not updated on release, so the drop is judged by the places that were on screen while the user
  // was aiming.
  if (pointer.held) seen = marks;

  const Rect around = viewport.grown(24, 0);
  // Looks at x alone, so scrolling continues with the pointer above or below the viewport. A drop
  // needs it inside.
  const bool beside = pointer.pos->x >= around.min.x && pointer.pos->x <= around.max.x;
  std::optional<Drop> drop;
  if (beside && around.contains(*pointer.pos)) drop = find_drop(item, seen, pointer.pos->y);
  if (pointer.held) {
    draw_ghost(ui, app.store(), item, *pointer.pos);
    if (drop) paint_indicator(ui.painter(), *drop);
    return beside ? scroll_near_edge(pointer.pos->y, viewport) : 0;
  }
  // Copies the item before the next line clears it, as the name refers to the stored drag.
  if (drop) app.later([item = item, drop = *drop](App& app) { move(app, item, drop); });
  item = {};
  return 0;
}

}
