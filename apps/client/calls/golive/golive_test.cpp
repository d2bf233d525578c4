#include "backend/commands/requests.h"
#include "backend/commands/streams.h"
#include "backend/events/requests.h"
#include "calls/caller_test.h"
#include "calls/golive/stream_previews.h"
#include "calls/preferences.h"

using namespace calls_test;
using namespace golive;

namespace {

const ShareChoice SCREEN{.source = {.id = "display:1"}};

std::string key_of(Snowflake streamer) {
  return stream_key(LOUNGE, HANGOUT, streamer);
}

void streams(Caller& me, Snowflake streamer) {
  me.hear_state(streamer, HANGOUT, object({{"self_stream", true}}));
}

void name_server(Caller& me, Snowflake streamer, const char* token = "t") {
  me.hear("STREAM_SERVER_UPDATE", object({{"stream_key", key_of(streamer)}, {"token", token}, {"endpoint", "e"}}));
}

void name_room(Caller& me, Snowflake streamer, const char* server = "12") {
  me.hear("STREAM_CREATE", object({{"stream_key", key_of(streamer)}, {"rtc_server_id", server}}));
}

}

TEST_CASE("go live: a session starts with room and server, and anew with another server") {
  Caller me;
  me.connect();
  start_streaming(me.app, {.source = SCREEN.source, .height = 1080, .frames_per_second = 60, .with_audio = false});
  name_server(me, ME);
  name_room(me, ME, "12a");
  CHECK_FALSE(me.has_sent<commands::ConnectOwnStream>());
  name_room(me, ME, "+12");
  CHECK(me.sent<commands::ConnectOwnStream>().height == 1080);
  CHECK(me.sent<commands::ConnectOwnStream>().frames_per_second == 60);
  CHECK_FALSE(me.sent<commands::ConnectOwnStream>().with_audio);
  const auto first = me.sent<commands::ConnectOwnStream>().server;
  CHECK(first.rtc_channel_id == 12);
  CHECK_FALSE(me.sent<commands::SetStreamPaused>().paused);
  const auto handle = std::make_shared<Feed<voice::OwnStream>>();
  me.receive(events::StreamSession{.stream = first.stream, .own = handle});

  name_server(me, ME);  // sent twice
  CHECK_FALSE(handle->is_stopped);
  name_server(me, ME, "another");
  CHECK(handle->is_stopped);
  me.receive(events::Stream{first.stream, true, voice::Failure{"too late"}});
  CHECK(me.toasts() == "");
  me.receive(
      events::Stream{me.sent<commands::ConnectOwnStream>().server.stream, true, voice::Failure{"the window closed"}});
  CHECK(me.toasts() == "Your stream stopped: the window closed");
  CHECK(me.sent<commands::DeleteStream>().stream_key == "guild:10:16:1000");
}

TEST_CASE("go live: the service's end of a stream is told, unless the user asked for it") {
  struct Case {
    Snowflake streamer;
    const char *reason, *told;
  };
  Caller me;
  me.connect();
  for (const auto [streamer, reason, told] :
       {Case{ME, "user_requested", ""},
        {ME, "unauthorized", "Your stream ended: You don't have permission to stream here."},
        {QUILL, "user_requested", "The stream ended."},
        {QUILL, "stream_full", "The stream is full."}}) {
    const auto begin = [&] { streamer == ME ? start_streaming(me.app, SCREEN) : start_watching(me.app, streamer); };
    begin();
    streamer == ME ? stop_streaming(me.app) : stop_watching(me.app, streamer);
    begin();
    name_room(me, streamer);  // the first stream's room and end come late, as after a gateway that was away
    me.hear("STREAM_DELETE", object({{"stream_key", key_of(streamer)}, {"reason", "user_requested"}}));
    CHECK(me.toasts() == "");
    auto& all = me.app.state<Streams>();
    (streamer == ME ? static_cast<Stream&>(all.own.value()) : all.watched.at(0)).live = true;
    me.hear("STREAM_DELETE", object({{"stream_key", key_of(streamer)}, {"reason", reason}}));
    CHECK(me.toasts() == told);
    CHECK((!me.app.state<Streams>().own && me.app.state<Streams>().watched.empty()));
  }
}

TEST_CASE("go live: a viewer whom the stream's server sends away is told of an end, not of a failure") {
  Caller me;
  me.connect();
  start_watching(me.app, QUILL);
  name_server(me, QUILL);
  name_room(me, QUILL, "12");
  const uint64_t stream = me.sent<commands::ConnectWatchedStream>().server.stream;
  me.receive(events::Stream{stream, true, voice::Failure{"Goodbye", voice::Failure::SentAway}});
  CHECK(me.toasts() == "The stream ended.");
  CHECK(me.app.state<Streams>().watched.empty());
}

TEST_CASE("go live: watching from outside joins first, and the stream is as loud as its viewer wants") {
  Caller me;
  prefs::set_stream_percent(me.app, QUILL, 250);
  watch_stream(me.app, QUILL, HANGOUT);
  me.frame();
  CHECK_FALSE(me.has_sent<commands::WatchStream>());
  me.get_through();
  me.frame();
  CHECK(me.sent<commands::WatchStream>().stream_key == key_of(QUILL));

  name_room(me, QUILL);
  name_server(me, QUILL);
  const auto handle = std::make_shared<Feed<voice::WatchedStream>>();
  me.receive(
      events::StreamSession{.stream = me.sent<commands::ConnectWatchedStream>().server.stream, .watched = handle});
  CHECK(handle->volume == 200);
  prefs::set_stream_percent(me.app, QUILL, 30);
  CHECK(handle->volume == 30);
}

TEST_CASE("go live: four streams are watched side by side, and those that never connect are given up together") {
  Caller me;
  me.connect();
  for (uint64_t user = 1; user <= 5; ++user) streams(me, Snowflake{user});
  for (uint64_t user = 1; user <= 5; ++user) start_watching(me.app, Snowflake{user});
  auto& all = me.app.state<Streams>();
  CHECK(me.toasts() == "You can watch up to 4 streams at once. Stop one first.");
  CHECK(all.grid_while_watching);

  all.watched.front().live = true;
  for (Stream& stream : all.watched) stream.requested_at -= 25s;
  me.frame();
  CHECK(me.toasts() == "Couldn't connect to the stream. Try again.");
  CHECK(all.watched.size() == 1);
}

TEST_CASE("go live: the screen is let go however the call is left") {
  Caller me;
  me.connect();
  start_streaming(me.app, SCREEN);
  const auto handle = std::make_shared<Feed<voice::OwnStream>>();
  me.app.state<Streams>().own->handle = handle;

  SUBCASE("another channel") {
    join_voice(me.app, PARTY);
  }
  SUBCASE("moved") {
    me.hear_state(ME, Snowflake{99});
  }
  SUBCASE("thrown out") {
    me.hear_state(ME, {});
  }
  SUBCASE("connection lost") {
    me.report(voice::Ended{voice::Failure{"timed out"}});
  }
  SUBCASE("quit") {
    leave_at_exit(me.app);
  }
  CHECK(handle->is_stopped);
  CHECK(me.has_sent<commands::DeleteStream>());
}

TEST_CASE("go live: a preview is asked for once, however many show it") {
  Caller me;
  CHECK_FALSE(stream_preview_url(me.app, key_of(QUILL)));
  const auto request = me.sent<commands::HttpRequest>();
  me.forget_sent();
  stream_preview_url(me.app, key_of(QUILL));
  me.receive(events::RequestDone{request.key, object({{"url", "https://a/b"}})});
  CHECK(stream_preview_url(me.app, key_of(QUILL)) == "https://a/b");
  CHECK_FALSE(me.has_sent<commands::HttpRequest>());

  CHECK(activity_line(me.app, QUILL).value().sentence.starts_with("Playing "));
  CHECK_FALSE(activity_line(me.app, PEBBLE));  // a custom status alone
}
