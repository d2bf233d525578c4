#include "app/account/account_switch.h"
#include "app/frame.h"
#include "app/lost_places.h"
#include "app/navigation.h"
#include "app/pages.h"
#include "backend/commands/requests.h"
#include "backend/commands/servers.h"
#include "backend/events/requests.h"
#include "base/files.h"
#include "calls/caller_test.h"
#include "calls/last_call.h"
#include "demo/data/ready.h"
#include "local/prefs/notifications.h"
#include "local/prefs/voice.h"
#include "services/presence/activity_clock.h"
#include "testing/made_clock.h"
#include "voice/call/controls.h"

using namespace calls_test;
using voice::Failure;

namespace {

constexpr const char* DISMISSED = "Discord disconnected this device from the call";

// Time passes only in pass().
struct Patient : Caller {
  testing::MadeClock clock;

  void pass(std::chrono::seconds time) {
    clock.pass(time);
    frame();
  }

  // The gateway has now reported everything that happened before.
  void hear_all() {
    if (has_sent<commands::CatchUp>()) receive(events::RequestDone{sent<commands::CatchUp>().key, Value()});
  }

  // Lets the longest pause pass, and confirms the leaving.
  void rejoin() {
    hear_all();
    forget_sent();
    pass(15s);
    if (!sent<commands::UpdateVoiceState>().channel) hear_state(ME, {}, object({{"guild_id", call().guild}}));
    CHECK(sent<commands::UpdateVoiceState>().channel == call().channel);
  }
};

void set_gateway(Caller& me, app::Connection connection) {
  me.app.state<app::Session>().connection = connection;
  me.frame();
}

}

TEST_CASE("call: the engine starts once the service has named both the session and the server") {
  Caller me;
  me.app.state<prefs::SelfVoice>().self_deaf = true;
  join_voice(me.app, HANGOUT);
  CHECK(me.sent<commands::SubscribeToGuild>().guild == LOUNGE);
  CHECK(me.sent<commands::UpdateVoiceState>().self_mute);

  me.hear("VOICE_SERVER_UPDATE", object({{"guild_id", LOUNGE}, {"token", "t"}, {"endpoint", nullptr}}));
  me.hear_state(ME, HANGOUT);
  me.hear_state(QUILL, {});
  CHECK_FALSE(me.has_sent<commands::StartVoiceCall>());
  me.hear_server();
  CHECK(me.sent<commands::StartVoiceCall>().server == LOUNGE);
  CHECK(voice_server_label(me.sent<commands::StartVoiceCall>().endpoint) == "a");

  me.report(voice::Connected{.encrypted = false});
  CHECK(is_connected(me.app));
  CHECK(me.call().sleep_lock);  // the computer stays awake
  CHECK_FALSE(me.call().encrypted);
  me.frame();
  CHECK(std::ranges::count(me.screen.widgets(), "Deafened", &toolkit::WidgetNode::label) == 1);  // spoken

  me.forget_sent();
  me.hear_state(ME, HANGOUT);
  join_voice(me.app, HANGOUT);
  CHECK_FALSE(me.has_sent<commands::StartVoiceCall>());
  CHECK(app::place(me.app).channel == HANGOUT);
}

TEST_CASE("call: the demo joins nothing") {
  Caller me;
  me.app.state<app::Session>().demo = true;
  start_call(me.app, WITH_PEBBLE);
  CHECK(me.toasts() == "Voice needs a real account (this is the demo).");
  CHECK_FALSE(current(me.app));
}

TEST_CASE("call: unmuting undeafens, and who is deafened is muted") {
  Caller me;
  me.connect();
  toggle_deafen(me.app);
  CHECK(me.sent<commands::SetMuteDeaf>().self_mute);
  toggle_mute(me.app);
  CHECK_FALSE(me.sent<commands::SetMuteDeaf>().self_mute);
  CHECK_FALSE(me.sent<commands::SetMuteDeaf>().self_deaf);
}

TEST_CASE("call: a moderator's mute reaches the engine, and leaves the user's own choice alone") {
  Caller me;
  me.connect();
  me.hear_state(ME, HANGOUT, object({{"mute", true}}));
  CHECK(me.sent<commands::FollowVoiceState>().server_muted);
  CHECK(me.toasts() == "The server has muted you. The others can't hear you.");
  const char* told = "The server no longer mutes you. Your microphone is on.";
  SUBCASE("on") {}
  SUBCASE("off") {
    told = "The server no longer mutes you, but you've still muted yourself.";
    toggle_mute(me.app);
    CHECK(me.sent<commands::SetMuteDeaf>().self_mute);
  }
  me.hear_state(ME, HANGOUT);
  CHECK_FALSE(me.sent<commands::FollowVoiceState>().server_muted);
  CHECK(me.toasts() == told);
}

TEST_CASE("call: nobody is told that they are heard while a moderator deafens them") {
  Caller me;
  me.connect();
  me.hear_state(ME, HANGOUT, object({{"deaf", true}}));
  CHECK(me.toasts() ==
        "The server has muted you. The others can't hear you.The server has deafened you. You can't hear the others.");
  for (const bool mute : {true, false}) me.hear_state(ME, HANGOUT, object({{"deaf", true}, {"mute", mute}}));
  CHECK(me.toasts().empty());
  me.hear_state(ME, HANGOUT);
  CHECK(me.toasts() ==
        "The server no longer mutes you. Your microphone is on.The server no longer deafens you. You hear the others.");
}

TEST_CASE("call: a user who only talks isn't away") {
  Caller me;
  me.connect();
  const uint64_t joined = presence::now_ms();
  std::this_thread::sleep_for(2ms);
  me.report(voice::Speaking{ME.value, true});
  CHECK(presence::last_active_ms(presence::now_ms()) > joined);
}

TEST_CASE("call: who has no right to speak is told, and neither sends nor looks heard") {
  Caller me;
  me.app.state<prefs::VoicePrefs>().push_to_talk = true;  // without a key, so they would be heard at once
  join_voice(me.app, HANGOUT);
  me.hear_state(ME, HANGOUT, object({{"suppress", true}}));
  CHECK(me.sent<commands::FollowVoiceState>().server_muted);
  CHECK((voice_flags(me.app, HANGOUT, ME).muted && voice_flags(me.app, HANGOUT, ME).server_imposed));
  CHECK(me.toasts() == "You can listen here, but not speak.");

  // The user is invited to speak, perhaps while away from the screen.
  me.hear_state(ME, HANGOUT);
  CHECK_FALSE(me.sent<commands::FollowVoiceState>().server_muted);
  CHECK(me.sent<commands::SetMuteDeaf>().self_mute);
  CHECK(me.toasts() == "You can speak here now. Your microphone is still muted.");
}

TEST_CASE("call: the user's own switches show before the service has echoed them") {
  Caller me;
  me.connect();
  toggle_deafen(me.app);
  CHECK(voice_flags(me.app, HANGOUT, ME).self_deafened);
  CHECK_FALSE(store::voice_state_flags(me.app.store(), HANGOUT, ME).self_deafened);
}

TEST_CASE("call: a call that is lost while it rings rings again, unless it was declined") {
  const auto tell_rung = [](Caller& me, std::initializer_list<Value> users) {
    me.hear("CALL_UPDATE", object({{"channel_id", WITH_PEBBLE}, {"ringing", json::list(users)}}));
  };
  Patient me;
  start_call(me.app, WITH_PEBBLE);
  me.receive(events::RequestDone{me.sent<commands::HttpRequest>().key, object({{"ringable", true}})});
  me.get_through();
  me.frame();
  CHECK(me.sent<commands::HttpRequest>().path.ends_with("/ring"));
  tell_rung(me, {PEBBLE});
  bool is_declined = false;
  SUBCASE("declined") {
    is_declined = true;
  }
  SUBCASE("still ringing") {}
  if (is_declined) tell_rung(me, {});
  CHECK(is_calling(me.app, WITH_PEBBLE) != is_declined);

  me.report(voice::Ended{Failure{"gone"}});
  me.hear("CALL_DELETE", object({{"channel_id", WITH_PEBBLE}}));
  me.rejoin();
  me.forget_sent();
  me.get_through();
  me.frame();
  CHECK(me.has_sent<commands::HttpRequest>() != is_declined);
}

TEST_CASE("call: whoever is moved by somebody else is seen by nobody there before they want it") {
  Caller me;
  me.connect();
  me.app.state<camera::Camera>().feed = std::make_shared<Feed<voice::CameraFeed>>();
  me.hear_state(ME, Snowflake{17});
  CHECK(me.sent<commands::FollowVoiceState>().channel == Snowflake{17});
  CHECK_FALSE(me.sent<commands::SetCamera>().camera);
  CHECK_FALSE(camera::is_on(me.app));
  CHECK(me.toasts().ends_with("Your camera is off."));
  CHECK(is_connected(me.app));
}

TEST_CASE("call: the echo of leaving one call doesn't end the next") {
  Patient me;
  me.connect();
  leave_voice(me.app);
  join_voice(me.app, HANGOUT);
  me.hear_state(ME, {});
  me.get_through();
  CHECK(is_connected(me.app));

  me.pass(3s);
  me.hear_all();  // the gateway has answered all that was asked before
  me.hear_state(ME, {});
  CHECK_FALSE(current(me.app));
  CHECK(me.toasts() == "");
}

TEST_CASE("call: what can't get better isn't tried again") {
  const std::pair<Failure, const char*> CASES[] = {
      {{"Voice authentication failed", Failure::Final}, "Couldn't join voice: Voice authentication failed"},
      {{"Refused", Failure::NotEncrypted}, "Couldn't join voice: this channel isn't running end-to-end encryption"},
  };
  for (const auto& [failure, told] : CASES) {
    Caller me;
    me.connect();
    me.report(voice::Ended{failure});
    CHECK(me.toasts().starts_with(told));
    CHECK_FALSE(current(me.app));
    CHECK_FALSE(me.sent<commands::UpdateVoiceState>().channel);
  }
}

TEST_CASE("call: whoever can't be let into another one returns to the one that they left for it") {
  Caller me;
  me.connect();
  join_voice(me.app, WITH_PEBBLE);
  me.hear_state(ME, WITH_PEBBLE, object({{"guild_id", nullptr}}));
  me.hear_server();
  me.report(voice::Ended{Failure{"Refused", Failure::NotEncrypted}});
  CHECK(me.call().channel == HANGOUT);
  CHECK(me.toasts().starts_with("Couldn't join voice"));
}

TEST_CASE("call: whoever is taken out of a private call doesn't take the seat back by muting themselves") {
  Caller me;
  me.connect(WITH_PEBBLE);
  me.hear_state(ME, {}, object({{"guild_id", nullptr}}));
  CHECK_FALSE(me.sent<commands::FollowVoiceState>().is_certain);
}

TEST_CASE("call: a join is tried six times, but who was in the call is brought back as long as they stay") {
  Patient me;
  bool was_in_call = false;
  SUBCASE("never connected") {
    join_voice(me.app, HANGOUT);
  }
  SUBCASE("cut off") {
    me.connect();
    was_in_call = true;
  }
  for (int n = 0; n < 5; ++n) {
    me.hear_state(ME, HANGOUT);
    me.hear_server();
    const uint64_t attempt = me.call().attempt;
    me.report(voice::Ended{Failure{"Session is no longer valid"}});
    me.receive(events::Voice{attempt, voice::Connected{}});
    CHECK_FALSE(is_connected(me.app));
    me.rejoin();
  }
  CHECK(me.toasts() == "");

  me.hear_state(ME, HANGOUT);
  me.hear_server();
  me.report(voice::Ended{Failure{"gone"}});
  CHECK(bool(current(me.app)) == was_in_call);
  CHECK(me.toasts() == (was_in_call ? "" : "Couldn't reconnect to voice: gone"));
  if (was_in_call) me.rejoin();
}

TEST_CASE("call: a gateway that was mute answers all leaves and joins at once, and the call goes on") {
  Patient me;
  me.connect();
  me.report(voice::Ended{Failure{"timed out"}});
  me.hear_all();
  for (int n = 0; n < 2; ++n) {
    me.pass(15s);
    me.pass(3s);
    CHECK(me.sent<commands::UpdateVoiceState>().channel == HANGOUT);
    me.pass(20s);
    me.hear_all();
  }
  for (int n = 0; n < 2; ++n) {
    me.hear_state(ME, {});
    me.hear_state(ME, HANGOUT);
    me.hear_server();
  }
  me.pass(1s);
  me.report(voice::Connected{});
  CHECK(is_connected(me.app));

  me.pass(3s);
  me.hear_state(ME, {});  // somebody else's wish
  CHECK_FALSE(current(me.app));
}

TEST_CASE("call: who was moved while the network was away doesn't go back") {
  constexpr Snowflake PORCH{99};
  Patient me;
  me.connect();
  me.report(voice::Ended{Failure{"Session is no longer valid"}});
  me.pass(5s);
  CHECK_FALSE(me.has_sent<commands::UpdateVoiceState>());

  me.hear("CHANNEL_CREATE", object({{"id", PORCH}, {"guild_id", LOUNGE}, {"type", 2}, {"name", "Porch"}}));
  me.hear_state(ME, PORCH);
  bool is_server_named = false;
  SUBCASE("to a server that is named") {
    is_server_named = true;
    me.hear_server();
  }
  SUBCASE("without a word of one") {}
  me.hear_all();
  me.frame();
  if (is_server_named) {
    CHECK(me.sent<commands::StartVoiceCall>().channel == PORCH);
  } else {
    me.hear_state(ME, {});
    CHECK(me.sent<commands::UpdateVoiceState>().channel == PORCH);
  }
}

TEST_CASE("call: who went on with another device while the network was away isn't pulled back") {
  Caller me;
  me.connect();
  me.report(voice::Ended{Failure{"timed out"}});
  me.hear_state(ME, HANGOUT, object({{"session_id", "phone"}}));
  CHECK(me.toasts() == "You joined voice on another device.");
  CHECK_FALSE(current(me.app));

  join_voice(me.app, HANGOUT);
  me.hear_state(ME, HANGOUT, object({{"session_id", "phone"}}));  // sent before our join arrived there
  me.get_through();
  CHECK(is_connected(me.app));
}

TEST_CASE("call: whoever has changed the channel in haste isn't brought back after they have left it otherwise") {
  Caller me;
  join_voice(me.app, WITH_PEBBLE);
  join_voice(me.app, HANGOUT);
  for (const auto& channel : {std::optional(WITH_PEBBLE), std::optional<Snowflake>()})
    me.hear_state(ME, channel, object({{"guild_id", nullptr}}));
  me.get_through();
  me.forget_sent();
  SUBCASE("with the phone") {
    me.hear_state(ME, HANGOUT, object({{"session_id", "phone"}}));
  }
  SUBCASE("by a moderator") {
    me.hear_state(ME, {});
  }
  CHECK_FALSE(current(me.app));
  CHECK_FALSE(me.has_sent<commands::UpdateVoiceState>());
}

TEST_CASE("call: a join that arrives after the leave of a rejoin counts as the rejoin") {
  Patient me;
  me.connect();
  me.report(voice::Ended{Failure{"timed out"}});
  me.hear_all();
  me.pass(1s);
  me.hear_state(ME, {});
  me.hear_state(ME, HANGOUT);
  me.forget_sent();
  me.pass(1s);
  me.hear_server();
  CHECK_FALSE(me.has_sent<commands::UpdateVoiceState>());
  CHECK(me.has_sent<commands::StartVoiceCall>());
}

TEST_CASE("call: while the gateway is away no try is spent, and when it is back the call begins anew") {
  Patient me;
  me.connect();
  me.report(voice::Ended{Failure{"timed out"}});
  me.forget_sent();
  set_gateway(me, app::Connection::Disconnected);
  me.pass(4s);
  CHECK(me.has_sent<commands::CheckGateway>());
  me.pass(600s);
  CHECK_FALSE(me.has_sent<commands::UpdateVoiceState>());

  set_gateway(me, app::Connection::Connected);
  me.hear_all();
  me.frame();
  CHECK_FALSE(me.sent<commands::UpdateVoiceState>().channel);
  me.hear_state(ME, {});
  CHECK(me.sent<commands::UpdateVoiceState>().channel == HANGOUT);
}

TEST_CASE("call: a join waits for a gateway that is away") {
  Patient me;
  set_gateway(me, app::Connection::Connecting);
  join_voice(me.app, HANGOUT);
  me.frame();
  CHECK_FALSE(me.has_sent<commands::UpdateVoiceState>());
  me.hear_state(ME, HANGOUT, object({{"session_id", "phone"}}));  // joined before
  set_gateway(me, app::Connection::Connected);
  me.hear_all();
  CHECK(me.sent<commands::UpdateVoiceState>().channel == HANGOUT);
  me.get_through();
  CHECK(is_connected(me.app));
}

TEST_CASE("call: a hang-up that nobody heard is repeated when the gateway is back, unless its session is new") {
  Caller me;
  me.connect();
  bool was_noticed = false;
  SUBCASE("on a line that was dead unnoticed") {}
  SUBCASE("while the gateway was away") {
    was_noticed = true;
    set_gateway(me, app::Connection::Disconnected);
  }
  leave_voice(me.app);
  CHECK(me.has_sent<commands::UpdateVoiceState>() != was_noticed);
  me.forget_sent();
  set_gateway(me, app::Connection::Disconnected);
  SUBCASE("the same session") {
    set_gateway(me, app::Connection::Connected);
    CHECK_FALSE(me.sent<commands::UpdateVoiceState>().channel);
    me.forget_sent();
    me.hear_state(ME, {});
    app::gateway_returned(me.app);
    me.frame();
  }
  SUBCASE("a new one") {
    Value ready = demo::build_ready_payload();
    ready.set("session_id", "another");
    me.hear_ready(ready);
    set_gateway(me, app::Connection::Connected);
  }
  CHECK_FALSE(me.has_sent<commands::UpdateVoiceState>());
}

TEST_CASE("call: whoever hangs up and joins again while the gateway is away is in the call when it is back") {
  Caller me;
  me.connect();
  leave_voice(me.app);  // the service still hears this
  set_gateway(me, app::Connection::Disconnected);
  join_voice(me.app, HANGOUT);
  set_gateway(me, app::Connection::Connected);
  me.hear_state(ME, {});
  me.get_through();
  CHECK(is_connected(me.app));
}

TEST_CASE("call: a join is repeated, too, when the gateway was away between two frames") {
  Patient me;
  join_voice(me.app, HANGOUT);
  me.frame();
  me.forget_sent();
  app::gateway_returned(me.app);  // as after every return
  me.frame();
  me.hear_all();
  CHECK(me.sent<commands::UpdateVoiceState>().channel == HANGOUT);
}

TEST_CASE("call: a join that isn't answered soon has the gateway looked after, once") {
  Patient me;
  join_voice(me.app, HANGOUT);
  me.frame();
  CHECK_FALSE(me.has_sent<commands::CheckGateway>());
  me.pass(2s);
  CHECK(me.has_sent<commands::CheckGateway>());
  me.forget_sent();
  me.pass(2s);
  CHECK_FALSE(me.has_sent<commands::CheckGateway>());
}

TEST_CASE("call: a join that runs out of time says where it stuck") {
  const std::pair<int, const char*> CASES[] = {
      {0, "Couldn't reconnect to voice: Discord didn't answer the join"},
      {1, "Couldn't reconnect to voice: Discord didn't assign a voice server"},
      {2, "Couldn't reconnect to voice: the voice server didn't answer"},
  };
  for (const auto& [answers, told] : CASES) {
    Patient me;
    join_voice(me.app, HANGOUT);
    for (int tries = 1; current(me.app); ++tries) {
      if (answers > 0) me.hear_state(ME, HANGOUT);
      if (answers > 1) me.hear_server();
      me.pass(20s);
      if (current(me.app)) me.rejoin();
      REQUIRE(tries <= 6);
    }
    CHECK(me.toasts().starts_with(told));
  }
}

TEST_CASE("call: when the voice server sends us away, the gateway tells what that means") {
  Patient me;
  me.connect();
  me.report(voice::Ended{Failure{DISMISSED, Failure::SentAway}});
  me.pass(5s);
  CHECK_FALSE(is_connected(me.app));

  SUBCASE("moved") {
    me.hear_state(ME, Snowflake{99});
    me.hear_server();
    me.frame();
    CHECK(me.sent<commands::FollowVoiceState>().channel == Snowflake{99});
    CHECK(me.sent<commands::StartVoiceCall>().channel == Snowflake{99});
    CHECK(me.toasts().starts_with("You were moved"));
  }
  SUBCASE("joined elsewhere") {
    me.hear_state(ME, HANGOUT, object({{"session_id", "phone"}}));
    CHECK(me.toasts() == "You joined voice on another device.");
    CHECK_FALSE(me.has_sent<commands::UpdateVoiceState>());
  }
  SUBCASE("joined another channel elsewhere") {
    me.hear_state(ME, {});
    me.hear_state(ME, WITH_PEBBLE, object({{"guild_id", nullptr}, {"session_id", "phone"}}));
    CHECK(me.toasts() == "You joined voice on another device.");
  }
  SUBCASE("removed") {
    me.hear_state(ME, {});
    me.pass(1s);
    me.frame();
    CHECK(me.toasts() == "Voice Disconnected");
  }
  SUBCASE("nothing") {
    me.pass(1s);
    CHECK(me.toasts() == std::string("Voice disconnected: ") + DISMISSED);
    CHECK_FALSE(current(me.app));
  }
  SUBCASE("it is gone too") {
    set_gateway(me, app::Connection::Disconnected);
    me.pass(60s);
    set_gateway(me, app::Connection::Connected);
    CHECK(me.call().is_rejoining);
  }
}

TEST_CASE("call: a new gateway session joins again") {
  Caller me;
  me.connect();
  Value ready = demo::build_ready_payload();
  me.hear_ready(ready);
  CHECK(is_connected(me.app));

  const std::string lost = me.app.store()->gateway_session_id;
  ready.set("session_id", "another");
  me.hear_ready(ready);
  CHECK(me.call().is_rejoining);

  const auto hear_seat = [&](const char* session) {
    const Value state = object({{"user_id", ME}, {"channel_id", HANGOUT}, {"session_id", session}});
    const Value guild = object({{"id", LOUNGE}, {"voice_states", json::list({state})}});
    me.hear("READY_SUPPLEMENTAL", object({{"guilds", json::list({guild})}}));
  };
  hear_seat(lost.c_str());
  me.hear_state(ME, HANGOUT, object({{"session_id", lost}}));
  CHECK(current(me.app));
  hear_seat("phone");
  CHECK_FALSE(current(me.app));
  CHECK(me.toasts() == "You joined voice on another device.");
}

TEST_CASE("call: whoever opens a sleeping computer is asked before they are heard") {
  const auto file = std::filesystem::temp_directory_path() / ("talverno-slept-call-" + std::to_string(getpid()));
  Patient me;
  load_last_call(me.app, file);
  me.connect();
  keep_last_call(me.app, me.app.ctx());
  bool has_slept = true, is_new_session = true;
  SUBCASE("hours later") {}
  SUBCASE("soon enough for the gateway") {
    is_new_session = false;
  }
  SUBCASE("which was awake") {
    has_slept = false;
  }
  if (has_slept) me.pass(2h);
  set_gateway(me, app::Connection::Disconnected);
  for (int minutes = 0; minutes < 20; ++minutes)
    for (int half = 0; half < 2; ++half) me.pass(30s);
  Value ready = demo::build_ready_payload();
  if (is_new_session) ready.set("session_id", "another");
  me.hear_ready(ready);
  set_gateway(me, app::Connection::Connected);

  const bool is_asked = has_slept && is_new_session;
  CHECK(bool(current(me.app)) != is_asked);
  keep_last_call(me.app, me.app.ctx());
  REQUIRE(last_call_offer(me.app).has_value() == is_asked);
  if (is_asked)
    CHECK(last_call_offer(me.app)->why == std::string("You were in a voice channel before this computer slept."));
  files::remove_tree(file);
}

TEST_CASE("call: the bit rate is the channel's, as far as the server's boosts allow") {
  struct Case {
    uint32_t channel;
    int tier;
    uint32_t sent;
  };
  Caller me;
  me.connect();
  for (const auto [channel, tier, sent] : {Case{384'000, 1, 128'000}, {384'000, 7, 384'000}, {6000, 0, 8000}}) {
    me.hear("GUILD_UPDATE", object({{"id", LOUNGE}, {"name", "Lounge"}, {"premium_tier", tier}}));
    me.hear("CHANNEL_UPDATE", object({{"id", HANGOUT}, {"guild_id", LOUNGE}, {"type", 2}, {"bitrate", channel}}));
    me.frame();
    CHECK(me.sent<commands::SetVoiceBitrate>().bits_per_second == sent);
  }
}

TEST_CASE("call: a missing microphone is told once, and so is its return") {
  Caller me;
  me.connect();
  voice::controls().lacks_microphone = true;
  me.frame();
  CHECK(me.toasts().starts_with("No microphone"));
  me.frame();
  CHECK(me.toasts() == "");
  voice::controls().lacks_microphone = false;
  for (int i = 0; i < 2; ++i) me.frame();
  CHECK(std::ranges::count(me.screen.widgets(), "Microphone on", &toolkit::WidgetNode::label) == 1);  // spoken
  leave_voice(me.app);
}

TEST_CASE("call: it ends with the account and with its channel") {
  Caller me;
  me.connect();
  std::string told = "Voice Disconnected";
  SUBCASE("log out") {
    app::log_out(me.app);
  }
  SUBCASE("reload") {
    app::reload_account(me.app);
  }
  SUBCASE("the login page for another") {
    me.app.state<app::Session>().account = discord::model::AccountId{"", ME};
    app::begin_add_account(me.app);
    me.frame();
  }
  SUBCASE("deleted") {
    me.hear("CHANNEL_DELETE", object({{"id", HANGOUT}}));
    me.frame();
    told = "";  // the loss of the channel is reported by app/lost_places.h
  }
  SUBCASE("thrown out of the server") {
    me.hear("GUILD_DELETE", object({{"id", LOUNGE}}));
    me.frame();
    told = "";
  }
  CHECK(me.toasts() == told);
  CHECK(me.has_sent<commands::StopVoiceCall>());
  CHECK_FALSE(me.sent<commands::UpdateVoiceState>().channel);
}

TEST_CASE("call: whoever is removed from it is told so in one line, or that its place has gone") {
  Caller me;
  me.connect();
  app::open_home_page(me.app, app::HomePage::Friends);
  me.frame();
  std::string told = "Voice Disconnected";
  me.hear_state(ME, {});
  SUBCASE("by a moderator") {}
  SUBCASE("with its channel") {
    me.hear("CHANNEL_DELETE", object({{"id", HANGOUT}}));
    told = "\"Hangout\" was deleted.";
  }
  app::tell_lost_places(me.app, me.app.ctx());
  me.frame();
  CHECK(me.toasts() == told);
}

TEST_CASE("call: whoever is thrown out can read so until the next call begins") {
  Patient me;
  me.connect();
  SUBCASE("by a moderator") {
    me.hear_state(ME, {});
  }
  SUBCASE("by somebody without encryption") {
    me.report(voice::Ended{Failure{"Refused", Failure::NotEncrypted}});
  }
  me.pass(1h);
  app::drop_old_toasts(me.app, me.app.ctx());
  CHECK(me.app.state<app::Toasts>().list.size() == 1);
  join_voice(me.app, HANGOUT);
  CHECK(me.toasts() == "");
}

TEST_CASE("call: the one that the program ended in is offered at the next start, once") {
  const auto file = std::filesystem::temp_directory_path() / ("talverno-last-call-" + std::to_string(getpid()));
  Caller before, after;
  load_last_call(before.app, file);
  before.connect();
  keep_last_call(before.app, before.app.ctx());
  leave_at_exit(before.app);
  CHECK(files::read(file) == R"({"user":1000,"channel":16,"server":""})");

  load_last_call(after.app, file);
  keep_last_call(after.app, after.app.ctx());
  CHECK_FALSE(files::read(file));
  CHECK(last_call_offer(after.app).value().channel == HANGOUT);
  join_voice(after.app, HANGOUT);
  keep_last_call(after.app, after.app.ctx());
  leave_voice(after.app);
  CHECK_FALSE(last_call_offer(after.app));

  for (const char* text :
       {R"({"user":5,"channel":16})", R"({"user":1000,"channel":77})", R"({"user":"1000","channel":16})",
        R"({"user":1000,"channel":16,"server":"https://other.example"})"}) {
    files::replace(file, text);
    load_last_call(after.app, file);
    CHECK_MESSAGE(!last_call_offer(after.app), std::string(text));
  }
  files::remove_tree(file);
}

TEST_CASE("call: it may be left as the gateway returns") {
  Patient me;
  me.connect();
  app::gateway_returned(me.app);
  leave_voice(me.app);
  CHECK_FALSE(current(me.app));
}

TEST_CASE("call: the last one's end, still in doubt as the gateway returns, doesn't end the next") {
  Patient me;
  me.connect(PARTY);
  me.hear_state(ME, {}, object({{"guild_id", nullptr}}));
  set_gateway(me, app::Connection::Disconnected);
  me.pass(2s);
  me.app.state<app::Session>().connection = app::Connection::Connected;
  join_voice(me.app, WITH_PEBBLE);  // before the next frame
  me.frame();
  me.get_through();
  CHECK(me.call().channel == WITH_PEBBLE);
  CHECK(is_connected(me.app));
  CHECK(me.toasts().empty());
}
