#include "app/messages/chat_sight.h"

#include <algorithm>

#include "app/account/session.h"
#include "app/frame.h"
#include "app/navigation.h"
#include "app/settings/user_settings.h"
#include "services/presence/activity_clock.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/read_states.h"
#include "toolkit/context.h"
#include "toolkit/covering.h"

namespace app {
namespace {

struct Seen {
  std::optional<Snowflake> channel, to;
  bool operator==(const Seen&) const = default;
};

struct Sight {
  std::optional<uint64_t> drawn_in;  // the pass
  std::optional<Snowflake> drawn_to;
  Seen seen;
  bool is_covered = false;
};

// Messages that came to the open channel while there was no connection, also because the machine slept.
struct Missed {
  bool may_come = false;  // they don't show yet
  uint64_t shown_at = 0;  // 0: there were none
};

void follow_missed(App& app) {
  auto& missed = app.state<Missed>();
  const Snowflake open = place(app).channel.value_or(Snowflake{});
  const store::HistoryState* history = store::history(app.store(), open);
  const bool is_connected = app.state<Session>().connection == Connection::Connected;
  const bool is_there = !history || history->is_live();
  if (!missed.may_come || !is_connected || !is_there) return;
  missed = {.shown_at = store::has_unread_messages(app.store(), open) ? presence::now_ms() : 0};
}

bool is_user_there(App& app) {
  constexpr uint32_t SHORTEST = 60;
  const auto& missed = app.state<Missed>();
  const uint64_t touched = presence::last_touched_ms(), stays_for = std::max(afk_timeout(app), SHORTEST) * 1000ull;
  return presence::now_ms() < touched + stays_for && !missed.may_come && missed.shown_at < touched;
}

}

void chat_drawn(App& app, Snowflake channel, std::optional<Snowflake> seen_to) {
  if (place(app).channel != channel) return;
  auto& sight = app.state<Sight>();
  sight.drawn_in = app.ctx().frame_nr();
  sight.drawn_to = seen_to;
}

std::optional<Snowflake> chat_in_sight(App& app) {
  const auto seen = app.state<Sight>().seen.channel;
  return seen == place(app).channel ? seen : std::nullopt;
}

std::optional<Snowflake> chat_seen_to(App& app) {
  return app.state<Sight>().seen.to;
}

std::optional<Snowflake> chat_looked_at(App& app) {
  return app.ctx().input().focused && is_user_there(app) ? chat_in_sight(app) : std::nullopt;
}

void may_have_missed(App& app) {
  app.state<Missed>().may_come = true;
}

bool is_view_covered(App& app) {
  return app.state<Sight>().is_covered;
}

void reveal_chat(App& app) {
  const store::Channel* channel = store::channel(app.store(), place(app).channel.value_or(Snowflake{}));
  if (channel && is_voice(channel->type)) app.state<CallChat>().is_open = true;
}

void note_chat_in_sight(App& app, toolkit::Context& ctx) {
  if (ctx.will_discard()) return;
  auto& sight = app.state<Sight>();
  sight.is_covered = toolkit::panels_covered(ctx);
  const bool is_seen = sight.drawn_in == ctx.frame_nr() && !sight.is_covered;
  const Seen seen = is_seen ? Seen{place(app).channel, sight.drawn_to} : Seen{};
  if (std::exchange(sight.seen, seen) != seen) ctx.request_redraw();  // callers in this pass were given the old answer
  follow_missed(app);
}

}
