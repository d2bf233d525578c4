#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "calls/caller_test.h"
#include "demo/data/ready.h"

using namespace calls_test;

namespace {

void ring(Caller& me, Snowflake channel) {
  me.hear("CALL_CREATE", object({{"channel_id", channel}, {"ringing", json::list({ME})}}));
}

}

TEST_CASE("ringing: a video call asks, joins, and once connected rings the others and turns the camera on") {
  Caller me;
  start_video_call(me.app, WITH_PEBBLE);
  me.frame();
  CHECK_FALSE(current(me.app));
  me.receive(events::RequestDone{me.sent<commands::HttpRequest>().key, object({{"ringable", true}})});
  me.forget_sent();
  me.frame();
  CHECK_FALSE(me.has_sent<commands::HttpRequest>());

  me.get_through();
  me.frame();
  CHECK(me.sent<commands::StartVoiceCall>().server == WITH_PEBBLE);
  CHECK(me.sent<commands::HttpRequest>().path == "/channels/30/call/ring");
  CHECK(me.sent<commands::SetCamera>().camera);
}

TEST_CASE("ringing: a refused call joins nothing, and leaves no camera waiting for the next") {
  Caller me;
  start_video_call(me.app, WITH_PEBBLE);
  discord::http::ApiError refusal;
  refusal.text = "blocked";
  me.receive(events::RequestDone{me.sent<commands::HttpRequest>().key, std::unexpected(refusal)});
  me.frame();
  CHECK(me.toasts() == "You can't call this person: blocked");
  CHECK_FALSE(current(me.app));

  me.connect(WITH_PEBBLE);
  me.frame();
  CHECK_FALSE(camera::is_on(me.app));
}

TEST_CASE("ringing: a refused video call turns on no camera in the call that its user is in") {
  Caller me;
  me.connect();
  start_video_call(me.app, WITH_PEBBLE);
  me.receive(events::RequestDone{me.sent<commands::HttpRequest>().key, std::unexpected(discord::http::ApiError())});
  me.frame();
  CHECK(is_in(me.app, HANGOUT));
  CHECK_FALSE(camera::is_on(me.app));
}

TEST_CASE("ringing: a call that waits for the service's leave can be dropped") {
  Caller me;
  start_video_call(me.app, WITH_PEBBLE);
  const auto asked = me.sent<commands::HttpRequest>().key;
  me.forget_sent();
  start_call(me.app, WITH_PEBBLE);
  CHECK_FALSE(me.has_sent<commands::HttpRequest>());
  CHECK(call_asked_for(me.app) == WITH_PEBBLE);
  SUBCASE("by leaving") {
    leave_voice(me.app);
  }
  SUBCASE("as the program ends") {
    leave_at_exit(me.app);
  }
  me.receive(events::RequestDone{asked, object({{"ringable", true}})});
  CHECK_FALSE(current(me.app));
}

TEST_CASE("ringing: a refusal to ring somebody leaves the call alone that was started since") {
  Caller me;
  start_call(me.app, WITH_PEBBLE);
  me.receive(events::RequestDone{me.sent<commands::HttpRequest>().key, object({{"ringable", true}})});
  me.get_through();
  me.frame();
  const auto rung = me.sent<commands::HttpRequest>().key;
  start_call(me.app, PARTY);
  me.receive(events::RequestDone{rung, std::unexpected(discord::http::ApiError{})});
  CHECK(call_asked_for(me.app) == PARTY);
}

TEST_CASE("ringing: who calls each other at the same time is in one call") {
  Caller me;
  start_call(me.app, WITH_PEBBLE);
  ring(me, WITH_PEBBLE);
  me.frame();
  CHECK(me.call().channel == WITH_PEBBLE);
  CHECK_FALSE(incoming_ring(me.app));
}

TEST_CASE("ringing: whoever joins a channel before a call was answered for stays there") {
  Caller me;
  start_call(me.app, WITH_PEBBLE);
  const auto asked = me.sent<commands::HttpRequest>().key;
  me.connect(HANGOUT);
  me.receive(events::RequestDone{asked, object({{"ringable", true}})});
  CHECK(me.call().channel == HANGOUT);
}

TEST_CASE("ringing: a declined call is silent until it has ended") {
  Caller me;
  ring(me, PARTY);
  ring(me, WITH_PEBBLE);
  CHECK(incoming_ring(me.app) == WITH_PEBBLE);
  decline_call(me.app, WITH_PEBBLE);
  CHECK(me.sent<commands::HttpRequest>().path == "/channels/30/call/stop-ringing");
  CHECK(incoming_ring(me.app) == PARTY);
  accept_call(me.app, PARTY);
  CHECK_FALSE(incoming_ring(me.app));

  me.hear("CALL_DELETE", object({{"channel_id", WITH_PEBBLE}}));
  ring(me, WITH_PEBBLE);
  CHECK(incoming_ring(me.app) == WITH_PEBBLE);
}

TEST_CASE("ringing: nothing rings while its end can't be told, and a new session knows nothing of what was declined") {
  Caller me;
  ring(me, WITH_PEBBLE);
  me.app.state<app::Session>().connection = app::Connection::Disconnected;
  me.frame();
  CHECK_FALSE(incoming_ring(me.app));
  me.app.state<app::Session>().connection = app::Connection::Connected;
  me.frame();
  CHECK(incoming_ring(me.app) == WITH_PEBBLE);

  decline_call(me.app, WITH_PEBBLE);
  me.hear_ready(demo::build_ready_payload());
  ring(me, WITH_PEBBLE);
  CHECK(incoming_ring(me.app) == WITH_PEBBLE);
}

TEST_CASE("ringing: whoever accepts a call that has ended meanwhile isn't left alone in a new one") {
  Caller me;
  ring(me, WITH_PEBBLE);
  accept_call(me.app, WITH_PEBBLE);
  SUBCASE("before the service has let them in") {}
  SUBCASE("after it") {
    me.hear_state(ME, WITH_PEBBLE, object({{"guild_id", nullptr}}));
  }
  me.forget_sent();
  me.hear("CALL_DELETE", object({{"channel_id", WITH_PEBBLE}}));
  CHECK_FALSE(current(me.app));
  CHECK(me.sent<commands::UpdateVoiceState>().channel == std::nullopt);
  CHECK(me.toasts() == "The call ended before you joined it.");
}

TEST_CASE("ringing: whoever left a call for one that ended as they came is back in theirs") {
  Caller me;
  me.connect(HANGOUT);
  ring(me, WITH_PEBBLE);
  accept_call(me.app, WITH_PEBBLE);
  me.hear("CALL_DELETE", object({{"channel_id", WITH_PEBBLE}}));
  CHECK(me.sent<commands::UpdateVoiceState>().channel == HANGOUT);
  me.get_through();
  CHECK(is_in(me.app, HANGOUT));
}

TEST_CASE("ringing: a call accepted above the form for another account leads back to this one") {
  Caller me;
  me.app.state<app::Session>().account = discord::model::AccountId{"", ME};
  ring(me, PARTY);
  app::begin_add_account(me.app);
  CHECK_FALSE(me.app.state<app::Session>().wanted);
  accept_call(me.app, PARTY);
  CHECK(me.app.state<app::Session>().wanted);
  CHECK(is_in(me.app, PARTY));
}
