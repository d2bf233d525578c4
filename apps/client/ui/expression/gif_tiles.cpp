/*
 * Lays GIFs out in two columns and paints each as a moving or a still picture. draw_gif_grid gives
 * the visible tiles to draw_tile, which deals with the pointer and the star and calls paint_gif,
 * also used on its own for other tiles. Animations are held back during scrolling, and for a
 * hovered tile until the pointer has rested; that moment is kept in the toolkit's data under the
 * grid's id. A returned GIF is the pointer the caller put into its tile, so it lasts as long as
 * the caller's list.
 */
#include "ui/expression/gif_tiles.h"

#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "discord/settings_proto/frecency.h"
#include "media/image_addresses.h"
#include "media/net_images/gif_posters.h"
#include "media/video/animation_loader.h"
#include "style/palette.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"

namespace ui::expression {
namespace {

constexpr float GAP = 6, RADIUS = 6;
constexpr Colour GOLD{240, 178, 50, 255};

float height_of(const FavoriteGif& gif, float width) {
  constexpr float LOWEST = 60, HIGHEST = 320;
  // At a width of 190, a GIF of 200x100 becomes 95 high, one without a size is taken as square,
  // and one of 100x400 would be 760 but is held to 320.
  const float height = gif.width && gif.height ? width * float(gif.height) / float(gif.width) : width;
  return std::clamp(height, LOWEST, HIGHEST);
}

bool is_scrolling(Ui& ui) {
  return ui.input().scroll_delta.x != 0 || ui.input().scroll_delta.y != 0;
}

// Which tile the pointer rests on, and since when.
struct Resting {
  std::optional<Id> tile;
  double since = 0;
};

bool rests_on(Ui& ui, Id grid, Id tile) {
  constexpr double LONG_ENOUGH = 0.14;
  auto& resting = ui.data().get_or_insert<Resting>(grid);
  const double now = ui.input().time;
  // One record serves the whole grid, so another tile or any scrolling starts the time anew. A
  // pointer that arrives at 10.00 sets the tile moving at 10.14, and the redraw asked for below
  // brings that pass even if the pointer is still.
  if (resting.tile != tile || is_scrolling(ui)) resting = {tile, now};
  if (now - resting.since >= LONG_ENOUGH) return true;
  ui.ctx().request_redraw_after(LONG_ENOUGH);
  return false;
}

// The star takes no clicks of its own. It lies within the tile's area, and the result tells
// draw_tile how to read a click there.
bool draw_star(Ui& ui, const Rect& tile, bool is_favourite) {
  constexpr float SIDE = 28, TO_EDGE = 6;
  const Rect star = Rect::anchored({tile.max.x - TO_EDGE, tile.min.y + TO_EDGE}, {SIDE, SIDE}, RIGHT_TOP);
  const bool is_over = ui.pointer_over(star);
  ui.painter().rect(star, CornerRadii::same(RADIUS), palette::black(is_over ? 210 : 150));
  paint_icon(ui.painter(), star.center(), is_favourite ? icons::STAR : icons::STAR_OUTLINE, 15,
             is_favourite || is_over ? GOLD : palette::WHITE);
  return is_over;
}

// Returns whether the tile was clicked, and where.
ClickedGif draw_tile(Ui& ui, const GifGrid& grid, const GifTile& tile, const Rect& rect, Id id) {
  const FavoriteGif& gif = *tile.gif;
  const Response response = ui.interact(rect, id, Sense::clicks());
  response.hand().describe(WidgetNode::Button, gif.url);
  const bool hovered = is_lit(response);
  ui.painter().rect(rect, CornerRadii::same(RADIUS), palette::faint(15));
  // With grid.moving set, rests_on isn't called and no time is kept. Otherwise only the hovered
  // tile gets to ask.
  paint_gif(ui, rect, gif.src, tile.still, grid.moving || (hovered && rests_on(ui, grid.id, id)));
  if (!hovered) return {};
  ui.painter().rect(rect.grown(-1), CornerRadii::same(RADIUS), {}, {2, palette::current().accent});
  const bool on_star = draw_star(ui, rect, grid.account && contains_favourite_gif(*grid.account, gif.url));
  return response.clicked() ? ClickedGif{&gif, on_star} : ClickedGif{};
}

}

void paint_gif(Ui& ui, const Rect& rect, std::string_view source, std::string_view still, bool moving) {
  constexpr float MOST_PIXELS = 400;
  const auto corners = CornerRadii::same(RADIUS);
  if (moving) {
    // At 1.25 pixels per point, 190 points ask for 238 pixels; at 2.5 they would need 475 and get
    // 400. The size is part of the address, so another size is another animation.
    const auto pixels = [&](float points) {
      return std::min(std::ceil(points * ui.ctx().pixels_per_point()), MOST_PIXELS);
    };
    const std::string thumbnail =
        fmt::format("{}#anim@thumb={:.0f}x{:.0f}", source, pixels(rect.width()), pixels(rect.height()));
    const bool waits = is_scrolling(ui) && !video::is_started(thumbnail);  // what is scrolled past isn't decoded
    // Keeps the passes coming, so that the animation is asked for once the scrolling has stopped.
    if (waits) ui.ctx().request_redraw();
    const auto frame = waits ? std::nullopt : media::moving_frame(thumbnail);
    // Without a frame that can be painted, the still picture below takes its place.
    if (frame && paint_image_fit(ui, rect, *frame, corners)) return;
  }
  paint_image_fit(ui, rect, still.empty() ? fmt::format("{}{}", source, net_images::POSTER) : std::string(still),
                  corners);
}

ClickedGif draw_gif_grid(Ui& ui, const Rect& room, const GifGrid& grid) {
  ClickedGif clicked;
  ui.child({.rect = room, .id = grid.id}, [&](Ui& ui) {
    const ScrollArea area{.id = grid.id.with("scroll"), .max_size = room.size(), .shrink_y = false};
    area.show_viewport(ui, [&](Ui& ui, Rect visible) {
      const Vec2 origin = ui.cursor();
      const float width = std::floor((room.width() - GAP) / 2);
      float heights[2]{};
      for (size_t i = 0; i < grid.tiles.size(); ++i) {
        // Only a strictly shorter right column is chosen, so a tie goes left. Tiles 95, 190 and 95
        // high go left, right and left again, as 101 is less than 196.
        const int column = heights[1] < heights[0];
        float& top = heights[column];
        const Vec2 at{float(column) * (width + GAP), top};
        const Vec2 size{width, height_of(*grid.tiles[i].gif, width)};
        // Done before the skip below, so that tiles out of view keep their place and the height
        // allocated at the end covers them all.
        top += size.y + GAP;
        if (at.y > visible.max.y || at.y + size.y < visible.min.y) continue;
        const ClickedGif click =
            draw_tile(ui, grid, grid.tiles[i], Rect::from_size(origin + at, size), grid.id.with(i));
        if (click.gif) clicked = click;
      }
      ui.allocate({room.width(), std::max(heights[0], heights[1])});
    });
  });
  return clicked;
}

}
