/*
 * Converts between colours and hue, saturation and value, and builds on that a picker with a
 * square and a hue bar, and a button that opens it as a popup. In each frame the picker takes its
 * Hsv from the context's store, replaces it if the caller's colour was changed elsewhere, lets the
 * pointer edit it while drawing, and stores it again. The caller's colour is written in place, and
 * show tells whether it changed.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "toolkit/pickers.h"
#include "toolkit/region.h"
#include "toolkit/translate.h"

namespace toolkit {

namespace {

// Hue, saturation and value from 0 to 1. Kept while the picker is open, since grey has no hue.
struct Hsv {
  float hue = 0, saturation = 0, value = 0;
  // The colour that these values gave last. If the caller's colour differs from it, the values are
  // out of date.
  Colour of{};
};

Colour colour_of(float hue, float saturation, float value) {
  const auto channel = [&](float shift) {
    const float k = std::fmod(shift + hue * 6, 6.f);
    // A channel falls from `value` to value * (1 - saturation) as k nears the range from 1 to 3.
    // Pure red, hue 0, has k = 5, 3 and 1 for its channels, which gives 255, 0 and 0.
    const float share = value - value * saturation * std::clamp(std::min(k, 4 - k), 0.f, 1.f);
    return uint8_t(std::lround(share * 255));
  };
  return {channel(5), channel(3), channel(1), 255};
}

Hsv hsv_of(Colour colour) {
  const float r = colour.r / 255.f, g = colour.g / 255.f, b = colour.b / 255.f;
  const float most = std::max({r, g, b}), spread = most - std::min({r, g, b});
  float hue = 0;
  // Counted in sixths of the circle: red is 0, green 2, blue 4. Magenta {255, 0, 255} gives -1,
  // which wraps round to 5, so its hue is 5/6. Grey has no spread and gets 0.
  if (spread > 0) hue = most == r ? (g - b) / spread : most == g ? 2 + (b - r) / spread : 4 + (r - g) / spread;
  return {(hue < 0 ? hue + 6 : hue) / 6, most > 0 ? spread / most : 0, most, colour};
}

// `colour` gets a place from (0, 0) at the top left to (1, 1).
void paint_field(Painter& painter, const Rect& rect, uint32_t columns, uint32_t rows,
                 FunctionRef<Colour(Vec2)> colour) {
  drawcore::Mesh mesh;
  for (uint32_t y = 0; y <= rows; ++y)
    for (uint32_t x = 0; x <= columns; ++x) {
      const Vec2 at{float(x) / float(columns), float(y) / float(rows)};
      mesh.vertices.push_back({.pos = rect.min + at * rect.size(), .colour = colour(at)});
    }
  for (uint32_t y = 0; y < rows; ++y)
    for (uint32_t x = 0; x < columns; ++x) {
      // `a` is the cell's top left corner and `b` the one below it. With 16 columns a row has 17
      // corners, so the first cell of the second row has a = 17 and b = 34.
      const uint32_t a = y * (columns + 1) + x, b = a + columns + 1;
      mesh.indices.insert(mesh.indices.end(), {a, a + 1, b, a + 1, b + 1, b});
    }
  painter.mesh(std::move(mesh));
}

// Where the pointer holds it, from (0, 0) to (1, 1).
std::optional<Vec2> held_at(const Response& response) {
  // A click counts too, since the button is already up by then. The place is clamped, so a drag
  // beyond the edge holds the edge's value.
  if (!(response.down() || response.dragged() || response.clicked()) || !response.pointer_pos()) return {};
  const Vec2 at = (*response.pointer_pos() - response.rect.min) / response.rect.size();
  return Vec2{std::clamp(at.x, 0.f, 1.f), std::clamp(at.y, 0.f, 1.f)};
}

void paint_mark(Painter& painter, Vec2 at, float radius, Colour colour) {
  painter.circle(at, radius, colour, {2, {255, 255, 255, 255}});
  painter.circle(at, radius + 2, {}, {1, {0, 0, 0, 120}});
}

void draw_picker(Ui& ui, Hsv& hsv, Vec2 size, float bar_height) {
  ui.spacing() = {0, 10};
  const Response square = ui.allocate(size, Sense::click_and_drag());
  if (const auto at = held_at(square)) {
    hsv.saturation = at->x;
    hsv.value = 1 - at->y;
  }
  paint_field(ui.painter(), square.rect, 16, 16, [&](Vec2 at) { return colour_of(hsv.hue, at.x, 1 - at.y); });

  const Response bar = ui.allocate({size.x, bar_height}, Sense::click_and_drag());
  // Hue 1 would be the same red as 0. Staying below it keeps to the range that hsv_of gives.
  if (const auto at = held_at(bar)) hsv.hue = std::min(at->x, 0.9999f);
  paint_field(ui.painter(), bar.rect, 36, 1, [](Vec2 at) { return colour_of(std::min(at.x, 0.9999f), 1, 1); });

  const Vec2 place{square.rect.min.x + hsv.saturation * size.x, square.rect.max.y - hsv.value * size.y};
  paint_mark(ui.painter(), place, 6, colour_of(hsv.hue, hsv.saturation, hsv.value));
  paint_mark(ui.painter(), {bar.rect.min.x + hsv.hue * size.x, bar.rect.center().y}, 6, colour_of(hsv.hue, 1, 1));
  square.cursor(CursorShape::Crosshair).describe(WidgetNode::Slider, translate(ui.ctx(), "Saturation and brightness"));
  bar.hand().describe(WidgetNode::Slider, translate(ui.ctx(), "Hue"));
}

}

bool ColourPicker::show(Ui& ui) const {
  Hsv hsv = ui.data().get_or(id, Hsv{});
  if (hsv.of != colour) {
    const float last_hue = hsv.hue;
    hsv = hsv_of(colour);
    // On the way through grey the hue bar would otherwise jump to red.
    if (hsv.saturation == 0) hsv.hue = last_hue;
  }
  ui.column([&](Ui& ui) { draw_picker(ui, hsv, square, bar_height); });
  // Only `of` is rounded to whole channel values. The stored hue, saturation and value stay exact,
  // so the marks stay where the pointer put them.
  hsv.of = colour_of(hsv.hue, hsv.saturation, hsv.value);
  ui.data().set(id, hsv);
  return std::exchange(colour, hsv.of) != hsv.of;
}

Response ColourButton::show(Ui& ui) const {
  Context& ctx = ui.ctx();
  const Rect rect = ui.allocate(ui.region().style->interact_size).rect;
  Response button = ui.interact(rect, id.value ? id : ui.region().next_widget_id(), Sense::clicks());
  const WidgetLook& look = ui.region().style->visuals.inactive;
  ui.painter().rect(rect, look.corners, colour, look.outline);
  button.hand().describe(WidgetNode::Button, translate(ctx, "Colour"));

  // Made from the button's id, so each button has a popup of its own. The picker stores its values
  // under the same id.
  const Id popup = button.id.with("picker");
  if (button.clicked()) ctx.toggle_popup(popup);
  // Asking also marks the popup as having an owner.
  if (!ctx.popup_open(popup)) return button;
  const Response shown = show_below(ui, popup, rect, [&](Ui& ui) {
    if (ColourPicker{.colour = colour, .id = popup}.show(ui)) button.mark_changed();
  });
  if (is_dismissed(ui, rect, shown.rect)) ctx.close_popup();
  return button;
}

}
