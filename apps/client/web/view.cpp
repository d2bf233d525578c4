#include "web/view.h"

#include <algorithm>
#include <cmath>

#include "base/text/strings.h"
#include "toolkit/context.h"
#include "toolkit/ui.h"

namespace web {

using toolkit::Rect, toolkit::Vec2;

Slot slot_at(toolkit::Ui& ui, const Rect& rect) {
  // Probes close enough that no menu fits between them.
  constexpr float INSET = 2, STEPS = 6;
  Slot slot{rect, ui.clip_rect()};
  const Rect inner = rect.intersect(slot.clip).grown(-INSET);
  for (float across = 0; across <= STEPS; ++across)
    for (float down = 0; down <= STEPS; ++down) {
      const Vec2 probe = inner.min + inner.size() * Vec2{across, down} / STEPS;
      slot.is_covered |= ui.ctx().layer_at(probe).value_or(ui.layer()) != ui.layer();
    }
  return slot;
}

std::optional<platform::WebPlace> compute_placement(const Slot& slot, float pixels_per_point) {
  constexpr float SMALLEST = 2;
  const Rect seen = slot.rect.intersect(slot.clip);
  if (slot.is_covered || !(seen.width() >= SMALLEST && seen.height() >= SMALLEST)) return {};
  const auto pixels = [&](float points) { return int(std::lround(points * pixels_per_point)); };
  const platform::PixelBox box{pixels(slot.rect.min.x), pixels(slot.rect.min.y), pixels(slot.rect.width()),
                               pixels(slot.rect.height())};
  const auto across = [&](float x) { return std::clamp(pixels(x) - box.x, 0, box.width); };
  const auto down = [&](float y) { return std::clamp(pixels(y) - box.y, 0, box.height); };
  const int left = across(seen.min.x), top = down(seen.min.y);
  return platform::WebPlace{box, {left, top, across(seen.max.x) - left, down(seen.max.y) - top}, pixels_per_point};
}

Result<View> View::open(App& app, platform::WebSettings settings) {
  const Host& host = app.state<Host>();
  settings.parent = host.window;
  auto opened = host.open(settings, [ctx = app.ctx()] { ctx.request_redraw(); });
  if (!opened) return std::unexpected(opened.error());
  View view;
  view.view_ = std::move(*opened);
  return view;
}

void View::place(toolkit::Context& ctx, const std::optional<Slot>& slot) {
  if (place_ && ctx.input().pointer.any_pressed())
    view_->release_keyboard();  // a press that reaches us wasn't on the page
  if (ctx.will_discard()) return;
  const auto place = slot ? compute_placement(*slot, ctx.pixels_per_point()) : std::nullopt;
  if (std::exchange(place_, place) != place) view_->place(place);
}

std::string new_capability() {
  return text::random_hex(32) + ':';
}

}
