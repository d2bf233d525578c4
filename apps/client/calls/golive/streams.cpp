#include "calls/golive/streams.h"

#include <algorithm>
#include <cmath>

#include "app/toasts.h"
#include "backend/commands/streams.h"
#include "backend/events/voice.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "calls/voice_call.h"
#include "local/prefs/voice.h"
#include "store/store.h"
#include "toolkit/context.h"

namespace golive {
namespace {

namespace commands = app::commands;
using MaybeText = std::optional<std::string>;

// The stream that a dispatch or a report is about: the user's own, a watched one, or none of ours.
struct Found {
  OwnStream* own = nullptr;
  WatchedStream* watched = nullptr;

  Stream* stream() const { return own ? static_cast<Stream*>(own) : watched; }
};

template <class Key> Found find(App& app, Key Stream::* member, const Key& wanted) {
  auto& streams = app.state<Streams>();
  if (streams.own && *streams.own.*member == wanted) return {.own = &*streams.own};
  const auto watched = std::ranges::find(streams.watched, wanted, member);
  return {.watched = watched == streams.watched.end() ? nullptr : &*watched};
}

Found find(App& app, const json::Reader& dispatch) {
  return find(app, &Stream::key, dispatch.get<std::string>("stream_key"));
}

void end_session(auto& stream) {
  if (const auto handle = std::exchange(stream.handle, {})) handle->stop();
}

// Only on this side: stop_streaming and stop_watching also tell the service.
void remove_own(App& app) {
  auto& own = app.state<Streams>().own;
  end_session(*own);
  own.reset();
}

void remove_watched(App& app, WatchedStream& stream) {
  auto& streams = app.state<Streams>();
  const Snowflake streamer = stream.streamer;
  end_session(stream);
  if (stream.full_screen) app.ctx().send({toolkit::WindowCommand::Fullscreen, false});
  if (streams.focused_stream == streamer) streams.focused_stream.reset();
  std::erase_if(streams.watched, [&](const Stream& other) { return other.streamer == streamer; });
}

void start_session_if_ready(App& app, const Found& found) {
  static uint64_t sessions = 0;
  Stream& stream = *found.stream();
  const auto& me = app.store()->me;
  if (stream.session || !stream.room || !stream.server || !me || !voice_call::current(app)) return;
  stream.session = ++sessions;
  const commands::StreamServer server{.token = stream.server->token,
                                      .endpoint = stream.server->endpoint,
                                      .voice_session_id = app.store()->gateway_session_id,
                                      .user = me->id,
                                      .rtc_server_id = stream.room->rtc_server_id,
                                      .rtc_channel_id = stream.room->rtc_channel_id,
                                      .stream = stream.session};
  log::info(LOG, "{}: connecting (stream {})", found.own ? "go live" : "watch", stream.session);
  if (found.watched) {
    end_session(*found.watched);
    return send_command(app.link(), commands::ConnectWatchedStream{server});
  }
  end_session(*found.own);
  const auto& [source, height, frames_per_second, with_audio] = found.own->choice;
  send_command(app.link(), commands::ConnectOwnStream{server, source.id, height, frames_per_second, with_audio});
}

// Null: somebody ended it on purpose.
const char* stream_end_text(std::string_view reason) {
  if (reason.empty() || reason == "user_moved" || reason == "user_requested" || reason == "user_disconnected")
    return nullptr;
  if (reason == "stream_full") return "The stream is full.";
  return reason == "unauthorized" ? "You don't have permission to stream here." : "The stream ended.";
}

void session_failed(App& app, const Found& found, const voice::Failure& failure) {
  const auto& [reason, kind] = failure;
  const char* const told = found.own ? "Your stream stopped: {reason}" : "Stopped watching: {reason}";
  if (found.own)
    stop_streaming(app);
  else
    stop_watching(app, found.watched->streamer);
  // When the streamer stops or is moved, the stream's server may be quicker than the gateway to say so.
  if (kind == voice::Failure::SentAway) return app::toast(app, "The stream ended.");
  app::toast_error(app, i18n::translate_format(told, {{"reason", reason}}));
}

}

WatchedStream* find_watched(App& app, Snowflake streamer) {
  auto& watched = app.state<Streams>().watched;
  const auto found = std::ranges::find(watched, streamer, &Stream::streamer);
  return found == watched.end() ? nullptr : &*found;
}

std::optional<toolkit::Texture> watched_texture(App& app, Snowflake streamer) {
  WatchedStream* stream = find_watched(app, streamer);
  return stream ? feed_texture(app, stream->handle.get(), stream->texture, "go-live-watch") : std::nullopt;
}

std::optional<toolkit::Texture> own_texture(App& app) {
  auto& own = app.state<Streams>().own;
  return own ? feed_texture(app, own->handle.get(), own->texture, "go-live-preview") : std::nullopt;
}

void apply_volumes(App& app) {
  const auto& prefs = app.state<prefs::VoicePrefs>();
  for (const WatchedStream& stream : app.state<Streams>().watched)
    if (stream.handle) stream.handle->set_volume(uint16_t(std::lround(stream_percent(prefs, stream.streamer))));
}

void stop_streaming(App& app) {
  const auto& own = app.state<Streams>().own;
  if (!own) return;
  log::info(LOG, "go live: stopping {}", own->key);
  send_command(app.link(), commands::DeleteStream{own->key});
  remove_own(app);
}

void stop_watching(App& app, Snowflake streamer) {
  WatchedStream* stream = find_watched(app, streamer);
  if (!stream) return;
  log::info(LOG, "watch: stopping {}", stream->key);
  send_command(app.link(), commands::DeleteStream{stream->key});
  remove_watched(app, *stream);
}

void stop_watching_all(App& app) {
  const auto& watched = app.state<Streams>().watched;
  while (!watched.empty()) stop_watching(app, watched.front().streamer);
}

void stop_all_streams(App& app) {
  stop_streaming(app);
  stop_watching_all(app);
  close_go_live_dialog(app);
}

void stream_created(App& app, json::Reader& data) {
  const Found found = find(app, data);
  const auto server = data.get<Snowflake>("rtc_server_id");
  if (!found.stream() || !server.value) return;
  const auto channel = data.get<std::optional<Snowflake>>("rtc_channel_id").value_or(server);
  found.stream()->room = StreamRoom{server.value, channel.value};
  found.stream()->viewers = data.get<std::vector<Snowflake>>("viewer_ids");
  if (found.own) send_command(app.link(), commands::SetStreamPaused{found.own->key, false});
  start_session_if_ready(app, found);
}

void stream_server_changed(App& app, json::Reader& data) {
  const Found found = find(app, data);
  const auto token = data.get<MaybeText>("token"), endpoint = data.get<MaybeText>("endpoint");
  if (!found.stream() || !token || !endpoint) return;
  StreamServer server{*token, *endpoint};
  if (found.stream()->server == server) return;  // sent twice
  found.stream()->server = std::move(server);
  found.stream()->session = 0;
  start_session_if_ready(app, found);
}

void stream_changed(App& app, json::Reader& data) {
  constexpr size_t MOST_VIEWERS_FOR_CUES = 25;
  Stream* stream = find(app, data).stream();
  if (!stream) return;
  const size_t before = std::exchange(stream->viewers, data.get<std::vector<Snowflake>>("viewer_ids")).size();
  const size_t now = stream->viewers.size();
  if (stream->live && now != before && std::max(now, before) <= MOST_VIEWERS_FOR_CUES)
    voice_call::play_call_cue(app, now > before ? audio::SoundCue::StreamUserJoined : audio::SoundCue::StreamUserLeft);
}

void stream_deleted(App& app, json::Reader& data) {
  const Found found = find(app, data);
  const char* const text = stream_end_text(data.get<std::string>("reason"));
  // After a stop and a quick restart, this is still the end of the first stream. The new one's room may already be
  // known.
  if (!text && found.stream() && !found.stream()->live) return;
  if (found.watched) {
    remove_watched(app, *found.watched);
    app::toast(app, text ? text : "The stream ended.");
  } else if (found.own) {
    remove_own(app);
    if (text)
      app::toast_error(app, i18n::translate_format("Your stream ended: {reason}", {{"reason", i18n::translate(text)}}));
  }
}

// A handle that nobody takes is dropped with the event, which ends its session.
void session_started(App& app, backend::events::StreamSession&& started) {
  const Found found = find(app, &Stream::session, started.stream);
  if (found.own) found.own->handle = std::move(started.own);
  if (!found.watched) return;
  found.watched->handle = std::move(started.watched);
  apply_volumes(app);
}

void session_reported(App& app, backend::events::Stream&& report) {
  const Found found = find(app, &Stream::session, report.stream);
  if (report.ended)
    log::info(LOG, "stream {} ended: {}", report.stream, report.failure ? report.failure->text : "stopped");
  if (!found.stream()) return;
  if (report.failure) return session_failed(app, found, *report.failure);
  if (report.ended) return;
  log::info(LOG, "{} (stream {})", found.own ? "go live: live" : "watch: connected", report.stream);
  found.stream()->live = true;
}

}
