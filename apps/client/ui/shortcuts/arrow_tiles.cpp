/*
 * Draws a row of four arrow tiles that flash and then stay lit while their key is held, or for a
 * moment after a click. The first draw writes one SVG per arrow, with its three looks stacked in a
 * column, and registers it under an address of its own. Later draws only shift that picture behind
 * a square window so that the right look shows. Each tile's timing lives in the app's state, and
 * `advance` asks for the redraws that move it on when no input arrives.
 */
#include "ui/shortcuts/arrow_tiles.h"

#include <algorithm>

#include <fmt/format.h>

#include "ui/widgets/remote_image.h"

namespace ui::shortcuts {
namespace {

// The SVG text below repeats this size as literals: 50 wide, 150 high, and 25 as the centre of
// rotation. They must change together.
constexpr float SIDE = 50;

struct ArrowTile {
  const char* name;
  Key key;
  int degrees;  // clockwise from upwards
  const char *tail_colour, *tip_colour;
};
// The tiles are drawn from left to right in this order, and a tile's index also picks its `Light`.
constexpr ArrowTile ARROW_TILES[] = {
    {"left", Key::ArrowLeft, 270, "#6fffb9", "#6fffff"},
    {"down", Key::ArrowDown, 180, "#ff9130", "#ffed30"},
    {"up", Key::ArrowUp, 0, "#5865f2", "#7235da"},
    {"right", Key::ArrowRight, 90, "#ff4eb5", "#9f35da"},
};

// The values count frames: times SIDE they give the frame's offset, 0, 50 or 100, both when the
// sprite is written and when it is shifted.
enum class Look : uint8_t { Idle, Flash, Lit };  // the sprite's frames from the top

// Times are in seconds of the input's clock. `since` is when the tile lit up, and it is empty
// while the tile is dark.
struct Light {
  double until = 0;  // after a click
  std::optional<double> since;
};

struct Tiles {
  Light lights[std::size(ARROW_TILES)];
  bool has_sprites = false;
};

std::string sprite_address(const ArrowTile& tile) {
  return fmt::format("bytes://keyboard-combos-{}.svg", tile.name);
}

std::string sprite(const ArrowTile& tile) {
  // The path points upwards. SVG applies the rotation first, about the tile's centre, and then
  // moves the arrow down to its frame; in the other order the arrow would swing out of its frame.
  const auto arrow = [&](Look look, const char* fill, const char* outline, const char* highlight) {
    return fmt::format(R"svg(<g transform="translate(0 {}) rotate({} 25 25)" stroke-width="2" stroke-linejoin="round"
        stroke-linecap="round"><path d="M25 3 46 24 39 31 32 24V46H18V24L11 31 4 24Z" fill="{}" stroke="{}"/>
        <path d="M17 18 25 10 33 18M25 20V40" fill="none" stroke="{}"/></g>)svg",
                       int(look) * int(SIDE), tile.degrees, fill, outline, highlight);
  };
  // The gradient runs from the bottom of the path to its top, and turns with the arrow, so the
  // first colour is at the tail in all four directions.
  return fmt::format(R"svg(<svg xmlns="http://www.w3.org/2000/svg" width="50" height="150" viewBox="0 0 50 150">
      <linearGradient id="lit" x1="0" y1="1" x2="0" y2="0"><stop stop-color="{}"/><stop offset="1" stop-color="{}"/>
      </linearGradient>{}{}{}</svg>)svg",
                     tile.tail_colour, tile.tip_colour, arrow(Look::Idle, "#c6d8f5", "#2f4777", "#fff"),
                     arrow(Look::Flash, "#fff", "#d5dbed", "#d5dbed"),
                     arrow(Look::Lit, "url(#lit)", "#2f4777", "#fff"));
}

// A click at 10.0 flashes until 10.1 and stays lit until 10.5. A second click at 10.3 moves the
// end to 10.8 without a new flash, as `since` is kept until the tile goes dark.
Look advance(Context& ctx, Light& light, Key key, bool is_clicked) {
  constexpr double AFTER_CLICK = 0.5, FLASH = 0.1;
  const double now = ctx.input().time;
  if (is_clicked) light.until = now + AFTER_CLICK;
  if (light.until > now) {
    // Nothing else would wake the window when the time after a click runs out. A held key needs no
    // such request, as its release is an input itself.
    ctx.request_redraw_after(light.until - now);
  } else if (!ctx.input().key_down(key)) {
    light.since.reset();
    return Look::Idle;
  }
  light.since = light.since.value_or(now);
  if (now >= *light.since + FLASH) return Look::Lit;
  ctx.request_redraw_after(*light.since + FLASH - now);
  return Look::Flash;
}

}

bool is_arrow(Key key) {
  return std::ranges::count(ARROW_TILES, key, &ArrowTile::key) > 0;
}

void draw_arrow_tiles(App& app, Ui& ui, Vec2 left_top) {
  Tiles& tiles = app.state<Tiles>();
  // `exchange` returns the old flag, so the sprites are made at the first draw only.
  if (!std::exchange(tiles.has_sprites, true))
    for (const ArrowTile& tile : ARROW_TILES) ui.ctx().put_bytes(sprite_address(tile), sprite(tile));
  for (size_t i = 0; i < std::size(ARROW_TILES); ++i) {
    const ArrowTile& tile = ARROW_TILES[i];
    // Steps of 58 put the tiles at 0, 58, 116 and 174, so the row is 224 wide.
    const Rect place = Rect::from_size(left_top + Vec2{(SIDE + 8) * float(i), 0}, {SIDE, SIDE});
    const bool is_clicked = ui.interact(place, Id::of("arrow_tile", i), {.click = true}).hand().clicked();
    const Look look = advance(ui.ctx(), tiles.lights[i], tile.key, is_clicked);
    ui.child({.rect = place}, [&](Ui& ui) {
      // The sprite is three tiles high. The clip hides the two other looks, which would otherwise
      // be painted above or below the tile.
      ui.set_clip_rect(place);
      paint_image_fit(ui, Rect::from_size(place.min - Vec2{0, SIDE * float(look)}, {SIDE, 3 * SIDE}),
                      sprite_address(tile));
    });
  }
}

}
