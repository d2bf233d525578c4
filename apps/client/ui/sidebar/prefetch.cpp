#include "ui/sidebar/prefetch.h"

#include "app/navigation.h"
#include "store/channels.h"
#include "toolkit/context.h"

namespace ui::sidebar {
namespace {

using discord::model::Snowflake;

constexpr double REST = 0.15;  // seconds

struct Hovered {
  std::optional<Snowflake> channel;
  double since = 0;
  uint64_t seen = 0;  // the last pass with the pointer on it
  bool asked = false;
};

}

void prefetch_on_hover(App& app, Snowflake channel) {
  auto& hovered = app.state<Hovered>();
  toolkit::Context& ctx = app.ctx();
  const double now = ctx.input().time;
  if (hovered.channel != channel || hovered.seen + 2 < ctx.frame_nr()) hovered = {.channel = channel, .since = now};
  hovered.seen = ctx.frame_nr();
  if (hovered.asked) return;
  if (const double left = hovered.since + REST - now; left > 0) return ctx.request_redraw_after(left);

  hovered.asked = true;
  const auto* known = store::channel(app.store(), channel);
  if (known && holds_messages(known->type)) app.later([=](App& app) { app::load_messages(app, channel); });
}

}
