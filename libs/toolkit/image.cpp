#include <algorithm>
#include <cmath>
#include <numbers>
#include <shared_mutex>

#include "toolkit/movement.h"
#include "toolkit/region.h"
#include "toolkit/widgets.h"

namespace toolkit {

namespace {

constexpr float FULL_TURN = 2 * std::numbers::pi_v<float>;

Rect fitted(Vec2 picture, const Rect& room) {
  if (picture.x <= 0 || picture.y <= 0) return room;
  return Rect::around(room.center(), picture * std::min(room.width() / picture.x, room.height() / picture.y));
}

drawcore::Shape spinner_at(double time, const Rect& rect, Colour colour) {
  constexpr int PIECES = 24;
  constexpr double TURNS_PER_SECOND = 0.9;  // an eighth more than a turn in a WAITING_STEP: never seems to turn back
  const float side = std::min(rect.width(), rect.height());
  const float width = std::max(1.5f, side * 0.1f);
  const float radius = side / 2 - width;
  const float begin = float(std::fmod(time * TURNS_PER_SECOND, 1)) * FULL_TURN;
  std::vector<Vec2> arc;
  for (int i = 0; i <= PIECES; ++i) {
    const float angle = begin + FULL_TURN * 0.72f * float(i) / PIECES;
    arc.push_back(rect.center() + Vec2{std::cos(angle), std::sin(angle)} * radius);
  }
  using drawcore::shape::CircleSpec, drawcore::shape::PolylineSpec;
  drawcore::shape::List parts;
  for (const Vec2 end : {arc.front(), arc.back()})
    parts.push_back({CircleSpec{.center = end, .radius = width / 2, .fill = colour}});
  parts.push_back({PolylineSpec{.points = std::move(arc), .outline = {width, colour}}});
  return {std::move(parts)};
}

void paint_warning(Ui& ui, const Rect& rect) {
  const float side = std::min({rect.width(), rect.height(), 20.f});
  const Vec2 center = rect.center();
  const Colour colour = ui.region().style->visuals.warn;
  ui.painter().polygon(
      {center + Vec2{0, -0.45f} * side, center + Vec2{0.5f, 0.42f} * side, center + Vec2{-0.5f, 0.42f} * side}, {},
      {1.5f, colour});
  ui.painter().segment(center + Vec2{0, -0.13f} * side, center + Vec2{0, 0.14f} * side, {1.5f, colour});
  ui.painter().circle(center + Vec2{0, 0.27f} * side, 1, colour);
}

}

void paint_spinner(Ui& ui, Rect rect, std::optional<Colour> colour) {
  if (!ui.is_visible(rect) || !ui.painter().visible()) return;
  constexpr double STEP = 1 / 30.;
  const Colour line = colour.value_or(ui.region().style->visuals.noninteractive.foreground.colour);
  // Waiting, since an upload may take minutes, and without a network a list never arrives.
  paint_moving(ui.ctx(), ui.painter(), Pace::Waiting,
               [=](double time) { return Pose{spinner_at(time, rect, line), STEP}; });
}

bool Image::paint(Ui& ui, Rect rect) const {
  if (!ui.is_visible(rect)) return false;
  std::optional<Texture> ready;
  if (texture) {
    ready = Texture{*texture, {}};
    const auto textures = ui.ctx().textures();
    const std::shared_lock lock(textures->mutex);
    if (const auto* record = textures->registry.record(*texture))
      ready->size = {float(record->size[0]), float(record->size[1])};
  } else {
    const TextureLoad load = ui.ctx().load_texture(uri, {.pixels = rect.size() * ui.ctx().pixels_per_point()});
    if (const auto* loaded = std::get_if<Texture>(&load))
      ready = *loaded;
    else if (std::holds_alternative<Pending>(load)) {
      if (spinner)
        paint_spinner(ui, Rect::around(rect.center(), Vec2{1, 1} * std::min({rect.width(), rect.height(), 32.f})));
    } else
      paint_warning(ui, rect);
  }
  if (!ready) return false;

  if (fit == Inside) rect = fitted(ready->size * uv.size(), rect);
  ui.painter().image(ready->key, rect, uv, tint, corners);
  return true;
}

Response Image::show(Ui& ui) const {
  const Response response = ui.allocate(size, sense);
  if (!paint(ui, response.rect) && response.hovered() && !uri.empty()) {
    const TextureLoad load = ui.ctx().load_texture(uri, {.pixels = response.rect.size() * ui.ctx().pixels_per_point()});
    if (const auto* failed = std::get_if<LoadFailed>(&load)) response.tooltip(failed->text);
  }
  response.describe(WidgetNode::Image, uri);
  return response;
}

}
