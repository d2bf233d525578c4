#include "calls/golive/golive.h"

#include <algorithm>

#include "app/navigation.h"
#include "app/toasts.h"
#include "backend/commands/streams.h"
#include "backend/link.h"
#include "base/log.h"
#include "calls/connection.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "toolkit/context.h"

namespace golive {
namespace {

using namespace std::chrono_literals;
namespace commands = app::commands;
using Clock = std::chrono::steady_clock;
using voice_call::VoiceCall;

constexpr auto START_PATIENCE = 25s, STATS_INTERVAL = 10s;

struct StatsLog {
  Clock::time_point next;
};

Stream requested_stream(const VoiceCall& call, Snowflake streamer) {
  return {.key = stream_key(call.guild, call.channel, streamer),
          .streamer = streamer,
          .channel = call.channel,
          .requested_at = Clock::now()};
}

size_t other_streamers(const store::Store& store, Snowflake channel) {
  return size_t(std::ranges::count_if(store::voice_members(store, channel), [&](Snowflake user) {
    return !store::is_me(store, user) && store::voice_state_flags(store, channel, user).streaming;
  }));
}

size_t stop_watching_if(App& app, const auto& is_meant) {
  std::vector<Snowflake> streamers;
  for (const WatchedStream& stream : app.state<Streams>().watched)
    if (is_meant(stream)) streamers.push_back(stream.streamer);
  for (const Snowflake streamer : streamers) stop_watching(app, streamer);
  return streamers.size();
}

bool is_overdue(const Stream& stream) {
  return !stream.live && Clock::now() - stream.requested_at >= START_PATIENCE;
}

void watch_once_connected(App& app) {
  auto& pending = app.state<Streams>().pending_watch;
  if (!pending) return;
  if (!voice_call::is_in(app, pending->channel))
    pending.reset();
  else if (voice_call::is_connected(app))
    start_watching(app, std::exchange(pending, {})->streamer);
}

std::string stats_text(voice::VideoFeed& feed) {
  const voice::VideoStats stats = feed.stats();
  return fmt::format("{} {}x{} {:.0f}fps {}kbps via {} (dropped {}, keyframe requests {})", stats.codec, stats.width,
                     stats.height, stats.frames_per_second, stats.kilobits_per_second, stats.backend,
                     stats.dropped_frames, stats.key_frame_requests);
}

void log_stats(StatsLog& stats_log, const Streams& streams) {
  if (Clock::now() < stats_log.next) return;
  stats_log.next = Clock::now() + STATS_INTERVAL;
  for (const WatchedStream& stream : streams.watched)
    if (stream.handle) log::info(LOG, "watch stats ({}): {}", stream.streamer.value, stats_text(*stream.handle));
  if (streams.own && streams.own->handle) log::info(LOG, "go live stats: {}", stats_text(*streams.own->handle));
}

}

std::string stream_key(std::optional<Snowflake> guild, Snowflake channel, Snowflake streamer) {
  return guild ? fmt::format("guild:{}:{}:{}", guild->value, channel.value, streamer.value)
               : fmt::format("call:{}:{}", channel.value, streamer.value);
}

void watch_stream(App& app, Snowflake streamer, Snowflake channel) {
  voice_call::join_voice(app, channel);
  if (!voice_call::is_in(app, channel)) return;
  voice_call::show_call(app);
  app.state<Streams>().pending_watch = {streamer, channel};
  watch_once_connected(app);
}

void start_watching(App& app, Snowflake streamer) {
  if (!voice_call::is_connected(app)) return app::toast_error(app, "Join the voice channel to watch.");
  auto& streams = app.state<Streams>();
  if (find_watched(app, streamer)) return focus_stream(app, streamer);

  // The streamers of one call are watched side by side.
  const VoiceCall& call = *voice_call::current(app);
  const bool are_several = other_streamers(app.store(), call.channel) > 1;
  stop_watching_if(app, [&](const Stream& stream) { return !are_several || stream.channel != call.channel; });
  if (streams.watched.size() >= MOST_WATCHED)
    return app::toast_error(
        app, i18n::translate_format("You can watch up to {n} streams at once. Stop one first.", {{"n", MOST_WATCHED}}));

  if (!are_several)
    focus_stream(app, streamer);
  else if (streams.watched.empty())
    streams.grid_while_watching = true;
  const std::string& key = streams.watched.emplace_back(requested_stream(call, streamer)).key;
  log::info(LOG, "watch: requesting {}", key);
  send_command(app.link(), commands::WatchStream{key});
}

void focus_stream(App& app, Snowflake streamer) {
  auto& streams = app.state<Streams>();
  streams.grid_while_watching = false;
  streams.focused_stream = streamer;
  streams.focused_video.reset();
}

void toggle_full_screen(App& app, Snowflake streamer) {
  const WatchedStream* meant = find_watched(app, streamer);
  if (!meant) return;
  const bool enters = !meant->full_screen;
  auto& streams = app.state<Streams>();
  for (WatchedStream& stream : streams.watched) stream.full_screen = enters && &stream == meant;
  if (enters) streams.focused_stream = streamer;
  app.ctx().send({toolkit::WindowCommand::Fullscreen, enters});
}

void open_go_live_dialog(App& app) {
  if (!voice_call::is_connected(app) || app.state<Streams>().own) return;
  const auto& me = app.store()->me;
  const bool has_nitro = me && (me->premium_type == 1 || me->premium_type == 2);
  show_go_live_dialog(app, has_nitro ? GoLiveDialog{.height = 1080, .frames_per_second = 60} : GoLiveDialog{});
}

void start_streaming(App& app, ShareChoice choice) {
  close_go_live_dialog(app);
  const auto& me = app.store()->me;
  if (!voice_call::is_connected(app) || !me) return app::toast_error(app, "Join a voice channel to stream.");
  stop_streaming(app);
  const VoiceCall& call = *voice_call::current(app);
  const OwnStream& own = app.state<Streams>().own.emplace(requested_stream(call, me->id), std::move(choice));
  log::info(LOG, "go live: requesting {}", own.key);
  send_command(app.link(), commands::CreateStream{call.guild, call.channel});
}

void update_streams(App& app, toolkit::Context& ctx) {
  auto& streams = app.state<Streams>();
  if (streams.own && is_overdue(*streams.own)) {
    stop_streaming(app);
    app::toast_error(app, "Discord didn't set up the stream in time. Try again.");
  }
  if (stop_watching_if(app, is_overdue)) app::toast_error(app, "Couldn't connect to the stream. Try again.");
  watch_once_connected(app);
  if (!streams.own && streams.watched.empty()) return;
  ctx.request_redraw_after(0.5);
  log_stats(app.state<StatsLog>(), streams);
}

}
