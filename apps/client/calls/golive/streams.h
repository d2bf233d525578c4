#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "calls/golive/share_sources.h"

namespace backend::events {
struct Stream;
struct StreamSession;
}
namespace json {
class Reader;
}

// The user's own stream and those that they watch, from the request on. The gateway names a stream's room and server,
// then the engine connects to it in a session.
namespace golive {

using discord::model::Snowflake;

struct StreamRoom {
  uint64_t rtc_server_id = 0, rtc_channel_id = 0;
};

struct StreamServer {
  std::string token, endpoint;
  bool operator==(const StreamServer&) const = default;
};

// What a sent and a watched stream have in common.
struct Stream {
  std::string key;
  Snowflake streamer{}, channel{};
  std::chrono::steady_clock::time_point requested_at;
  std::vector<Snowflake> viewers;
  bool live = false;  // its session is connected

  std::optional<StreamRoom> room;  // the service names these two in either order
  std::optional<StreamServer> server;
  uint64_t session = 0;  // our number for the session with that server; 0: not started
  FrameTexture texture;
};

struct OwnStream : Stream {
  ShareChoice choice;
  std::shared_ptr<voice::OwnStream> handle;
};

struct WatchedStream : Stream {
  std::shared_ptr<voice::WatchedStream> handle;
  bool full_screen = false;  // stopping such a stream takes the window out of full screen
};

struct PendingWatch {
  Snowflake streamer{}, channel{};
};

struct Streams {
  std::optional<OwnStream> own;
  std::vector<WatchedStream> watched;         // in the order they were started
  std::optional<PendingWatch> pending_watch;  // until the call there is connected

  // The users whose stream or camera the call view shows large.
  std::optional<Snowflake> focused_stream, focused_video;
  bool grid_while_watching = false;
};

WatchedStream* find_watched(App&, Snowflake streamer);

// The newest picture, uploaded if it is new. None: no picture has come yet.
std::optional<toolkit::Texture> watched_texture(App&, Snowflake streamer);
std::optional<toolkit::Texture> own_texture(App&);

void apply_volumes(App&);  // of the voice preferences, to the watched streams

void stop_streaming(App&);
void stop_watching(App&, Snowflake streamer);
void stop_watching_all(App&);
void stop_all_streams(App&);  // also closes the Go Live dialog

void stream_created(App&, json::Reader&);
void stream_server_changed(App&, json::Reader&);
void stream_changed(App&, json::Reader&);
void stream_deleted(App&, json::Reader&);

void session_started(App&, backend::events::StreamSession&&);
void session_reported(App&, backend::events::Stream&&);

}
