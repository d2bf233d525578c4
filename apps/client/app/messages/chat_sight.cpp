#include "app/messages/chat_sight.h"

#include "app/frame.h"
#include "app/navigation.h"
#include "store/channels.h"
#include "toolkit/context.h"
#include "toolkit/covering.h"

namespace app {
namespace {

struct Sight {
  std::optional<uint64_t> drawn_in;  // the pass
  std::optional<Snowflake> channel;
  bool is_covered = false;
};

}

void chat_drawn(App& app, Snowflake channel) {
  if (place(app).channel == channel) app.state<Sight>().drawn_in = app.ctx().frame_nr();
}

std::optional<Snowflake> chat_in_sight(App& app) {
  const auto seen = app.state<Sight>().channel;
  return seen == place(app).channel ? seen : std::nullopt;
}

std::optional<Snowflake> chat_looked_at(App& app) {
  return app.ctx().input().focused ? chat_in_sight(app) : std::nullopt;
}

bool is_view_covered(App& app) {
  return app.state<Sight>().is_covered;
}

void reveal_chat(App& app) {
  const store::Channel* channel = store::channel(app.store(), place(app).channel.value_or(Snowflake{}));
  if (channel && is_voice(channel->type)) app.state<CallChat>().is_open = true;
}

void note_chat_in_sight(App& app, toolkit::Context& ctx) {
  auto& sight = app.state<Sight>();
  sight.is_covered = toolkit::panels_covered(ctx);
  const bool is_seen = sight.drawn_in == ctx.frame_nr() && !sight.is_covered;
  const auto seen = is_seen ? place(app).channel : std::nullopt;
  if (std::exchange(sight.channel, seen) != seen)
    ctx.request_redraw();  // whoever asked in this pass was told otherwise
}

}
