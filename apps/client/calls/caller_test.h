#pragma once

#include <doctest/doctest.h>

#include "app/account/session.h"
#include "app/toasts.h"
#include "backend/commands/voice.h"
#include "backend/events/session.h"
#include "backend/events/voice.h"
#include "backend/read_account.h"
#include "calls/camera.h"
#include "calls/connection.h"
#include "calls/golive/golive.h"
#include "calls/ringing.h"
#include "demo/data/people.h"
#include "store/store.h"
#include "testing/client.h"

namespace calls_test {

using namespace std::chrono_literals;
using namespace voice_call;
namespace commands = backend::commands;
namespace events = backend::events;
using demo::BRISTLE, demo::LOUNGE, demo::ME, demo::PEBBLE, demo::QUILL;
using json::object, json::Value;

constexpr Snowflake HANGOUT{16}, WITH_PEBBLE{30}, PARTY{31};

// The demo's account as if it were real. The test plays the service and the engine.
struct Caller : testing::Client {
  Caller() {
    app.state<app::Session>().demo = false;
    app.state<app::Session>().connection = app::Connection::Connected;
  }

  VoiceCall& call() {
    REQUIRE(current(app));
    return *current(app);
  }

  void hear(std::string name, const Value& data) {
    receive(events::Gateway{discord::gateway::Dispatch{std::move(name), to_text(data)}});
  }

  void hear_ready(const Value& data) { receive(backend::read_ready(to_text(data))); }

  void hear_state(Snowflake user, std::optional<Snowflake> channel, const Value& more = {}) {
    Value state = object({{"user_id", user},
                          {"guild_id", LOUNGE},
                          {"channel_id", channel},
                          {"session_id", app.store()->gateway_session_id}});
    for (const auto& [key, value] : more.members()) state.set(key, value);
    hear("VOICE_STATE_UPDATE", state);
  }

  void hear_server() {
    hear("VOICE_SERVER_UPDATE",
         object({{"guild_id", call().guild}, {"token", "t"}, {"endpoint", "a.discord.media:443"}}));
  }

  void report(voice::VoiceEvent event) { receive(events::Voice{call().attempt, std::move(event)}); }

  void get_through() {
    hear_state(ME, call().channel, object({{"guild_id", call().guild}}));
    hear_server();
    report(voice::Connected{});
  }

  void connect(Snowflake channel = HANGOUT) {
    join_voice(app, channel);
    get_through();
    forget_sent();
  }

  void frame() {
    screen.frame([&](toolkit::Context& ctx) {
      for (const auto step : {update_call, update_ringing, camera::update_camera, golive::update_streams})
        step(app, ctx);
    });
  }

  // The texts of all toasts since the last call.
  std::string toasts() {
    std::string all;
    for (const app::Toast& toast : std::exchange(app.state<app::Toasts>().list, {})) all += toast.text.shown();
    return all;
  }
};

// A camera or a stream of the engine.
template <class Handle> struct Feed : Handle {
  std::optional<voice::Picture> latest() { return picture; }
  voice::VideoStats stats() { return {}; }
  std::optional<std::string> failure() { return {}; }
  void stop() { is_stopped = true; }
  void set_volume(uint16_t percent) { volume = percent; }

  std::optional<voice::Picture> picture;
  bool is_stopped = false;
  uint16_t volume = 0;
};

}
