#include "app/pointer_rest.h"

#include "toolkit/context.h"

namespace app {
namespace {

constexpr double REST = 0.15;  // seconds

struct Hovered {
  toolkit::Id thing;
  double since = 0;
  uint64_t seen = 0;  // the last pass with the pointer on it
  bool has_rested = false;
};

}

bool comes_to_rest_on(App& app, toolkit::Id thing) {
  auto& hovered = app.state<Hovered>();
  toolkit::Context& ctx = app.ctx();
  const double now = ctx.input().time;
  if (hovered.thing != thing || hovered.seen + 2 < ctx.frame_nr()) hovered = {.thing = thing, .since = now};
  hovered.seen = ctx.frame_nr();
  if (hovered.has_rested) return false;
  const double left = hovered.since + REST - now;
  hovered.has_rested = left <= 0;
  if (!hovered.has_rested) ctx.request_redraw_after(left);
  return hovered.has_rested;
}

}
