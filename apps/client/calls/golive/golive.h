#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "calls/golive/frame_textures.h"

// Go Live: the user's own stream and those that they watch. What changes them runs as an action, never while drawing.
namespace golive {

using app::App;
using discord::model::Snowflake;

constexpr size_t MOST_WATCHED = 4;

struct StreamRoom {
  uint64_t rtc_server_id = 0, rtc_channel_id = 0;
};

struct StreamServer {
  std::string token, endpoint;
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

struct ShareChoice {
  voice::ShareSource source;
  uint32_t height = 720;  // 0: the source's
  uint32_t frames_per_second = 30;
  bool with_audio = true;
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

  // What the call view shows large; users.
  std::optional<Snowflake> focused_stream, focused_video;
  bool grid_while_watching = false;
};

std::string stream_key(std::optional<Snowflake> guild, Snowflake channel, Snowflake streamer);
WatchedStream* find_watched(App&, Snowflake streamer);

// The newest picture, uploaded if it is new. None: no picture has come yet.
std::optional<toolkit::Texture> watched_texture(App&, Snowflake streamer);
std::optional<toolkit::Texture> own_texture(App&);

void watch_stream(App&, Snowflake streamer, Snowflake channel);  // from anywhere: joins the call and shows it
void start_watching(App&, Snowflake streamer);                   // in the current call
void stop_watching(App&, Snowflake streamer);
void focus_stream(App&, Snowflake streamer);        // shows it large
void toggle_full_screen(App&, Snowflake streamer);  // of that stream and of the window

void start_streaming(App&, ShareChoice);  // closes the dialog
void stop_streaming(App&);
void stop_all_streams(App&);

void update_streams(App&, toolkit::Context&);  // each frame

}
