#include "web/view.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "base/text/strings.h"
#include "toolkit/context.h"
#include "toolkit/ui.h"

namespace web {

using toolkit::Rect;

namespace {

// The areas of the layers above `own`, including their borders.
std::vector<Rect> areas_before(const toolkit::Context& ctx, toolkit::LayerId own) {
  std::vector<Rect> areas;
  for (const toolkit::LayerId layer : ctx.layer_order() | std::views::reverse) {
    if (layer == own || layer.order < own.order) break;
    const auto area = ctx.area_rect(layer.id);
    if (area && ctx.layer_visible(layer, true, false)) areas.push_back(area->grown(1));
  }
  return areas;
}

}

Slot slot_at(toolkit::Ui& ui, const Rect& rect) {
  return {rect, ui.clip_rect(), ui.layer()};
}

std::optional<platform::WebPlace> compute_placement(const Slot& slot, float pixels_per_point,
                                                    std::span<const Rect> covers) {
  constexpr float SMALLEST = 2;
  const Rect seen = slot.rect.intersect(slot.clip);
  const auto hides_all = [&](const Rect& cover) { return cover.contains(seen); };
  if (!(seen.width() >= SMALLEST && seen.height() >= SMALLEST) || std::ranges::any_of(covers, hides_all)) return {};
  const auto pixels = [&](float points) { return int(std::lround(points * pixels_per_point)); };
  const platform::PixelBox box{pixels(slot.rect.min.x), pixels(slot.rect.min.y), pixels(slot.rect.width()),
                               pixels(slot.rect.height())};
  const auto across = [&](float x) { return std::clamp(pixels(x) - box.x, 0, box.width); };
  const auto down = [&](float y) { return std::clamp(pixels(y) - box.y, 0, box.height); };
  const auto inside = [&](const Rect& part) {
    const int left = across(part.min.x), top = down(part.min.y);
    return platform::PixelBox{left, top, across(part.max.x) - left, down(part.max.y) - top};
  };
  platform::WebPlace place{box, inside(seen), pixels_per_point};
  for (const Rect& cover : covers)
    if (cover.intersects(seen)) place.covers.push_back(inside(cover));
  return place;
}

Result<View> View::open(App& app, platform::WebSettings settings) {
  const Host& host = app.state<Host>();
  settings.parent = host.window;
  auto opened = host.open(settings, [ctx = app.ctx()] { ctx.request_redraw(); });
  if (!opened) return std::unexpected(opened.error());
  View view;
  view.view_ = std::move(*opened);
  view.takes_keyboard_ = settings.takes_keyboard;
  return view;
}

void View::place(toolkit::Context& ctx, const std::optional<Slot>& slot) {
  // A press that reaches us wasn't on the page. Beside a page that takes the keyboard, only what covers it needs keys.
  if (place_ && ctx.input().pointer.any_pressed() && !(takes_keyboard_ && place_->covers.empty()))
    view_->release_keyboard();
  if (ctx.will_discard()) return;
  const auto place =
      slot ? compute_placement(*slot, ctx.pixels_per_point(), areas_before(ctx, slot->layer)) : std::nullopt;
  if (std::exchange(place_, place) != place) view_->place(place);
}

std::string new_capability() {
  return text::random_hex(32) + ':';
}

}
