#include <doctest/doctest.h>

#include "app/account/session.h"
#include "app/toasts.h"
#include "calls/connection.h"
#include "calls/ringing.h"
#include "discord/addresses.h"
#include "discord/api/server.h"
#include "discord/model/channel.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/voice_states.h"
#include "testing/made_calls.h"
#include "testing/made_clock.h"

using namespace discord::testing;
using json::object;

TEST_CASE("a voice channel that can't be entered is told of at once, and the call that one is in goes on") {
  testing::Server server;
  testing::MadeCalls calls{server};
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  const auto add = [&](const json::Value& more) -> const Channel& {
    return add_channel(server.world, server.guild(KITCHEN), merged(object({{"name", "Booth"}, {"type", 2}}), more));
  };
  const Channel& full = add(object({{"user_limit", 1}}));
  const Channel& locked =
      add(object({{"permission_overwrites",
                   json::list({object({{"id", KITCHEN}, {"type", 0}, {"allow", "0"}, {"deny", "1048576"}})})}}));
  join_voice(server.world, full, server.person("dan").id);
  voice_call::join_voice(ben.app, LOUNGE);
  server.settle();

  for (const auto& [channel, told] : {std::pair(full.id, "This voice channel is full."),
                                      {locked.id, "You don't have permission to join this voice channel."}}) {
    voice_call::join_voice(ben.app, channel);
    CHECK(ben.app.state<app::Toasts>().list.back().text.shown() == told);
    server.settle();
    CHECK((voice_call::is_in(ben.app, LOUNGE) && voice_call::is_connected(ben.app)));
  }
  voice_call::join_voice(ana.app, full.id);  // somebody who may move members gets in all the same
  server.settle();
  CHECK((voice_call::is_in(ana.app, full.id) && voice_call::is_connected(ana.app)));
}

TEST_CASE("whoever clicks a voice channel just as somebody else takes its last seat is told at once, and stays") {
  testing::Server server;
  testing::MadeCalls calls{server};
  testing::SignedIn ben{server, "ben"};
  const Channel& booth =
      add_channel(server.world, server.guild(KITCHEN), object({{"name", "Booth"}, {"type", 2}, {"user_limit", 1}}));
  voice_call::join_voice(ben.app, LOUNGE);
  server.settle();
  voice_call::join_voice(ben.app, booth.id);
  join_voice(server.world, booth, server.person("dan").id);
  server.settle();
  CHECK(ben.app.state<app::Toasts>().list.back().text.shown() == "Couldn't join voice: This voice channel is full.");
  CHECK((voice_call::is_in(ben.app, LOUNGE) && voice_call::is_connected(ben.app)));
}

TEST_CASE("a stage is refused where nobody encrypts it, before the call that one is in ends") {
  testing::Server server;
  testing::MadeCalls calls{server};
  testing::SignedIn ben{server, "ben"};
  const Channel& stage = add_channel(server.world, server.guild(KITCHEN), object({{"name", "Stage"}, {"type", 13}}));
  voice_call::join_voice(ben.app, LOUNGE);
  server.settle();
  const std::string own_server = discord::server::base_url();
  for (const std::string_view address : {discord::addresses::WEB, std::string_view(own_server)}) {
    discord::server::set_base_url(address);
    voice_call::join_voice(ben.app, stage.id);
    CHECK(voice_call::is_in(ben.app, stage.id) == (address == own_server));
  }
}

TEST_CASE("whoever is kicked from a server while they change the voice channel there is in no call any more") {
  testing::Server server;
  testing::MadeCalls calls{server};
  testing::SignedIn ben{server, "ben"};
  const Channel& booth = add_channel(server.world, server.guild(KITCHEN), object({{"name", "Booth"}, {"type", 2}}));
  voice_call::join_voice(ben.app, LOUNGE);
  server.settle();
  voice_call::join_voice(ben.app, booth.id);
  remove_member(server.world, server.guild(KITCHEN), server.person("ben").id);
  server.settle();
  CHECK_FALSE(voice_call::current(ben.app));
}

TEST_CASE("whoever accepts a call that ends while the gateway loses its session isn't left alone in a new one") {
  testing::Server server;
  testing::MadeCalls calls{server};
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id;
  const auto opened = server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", json::list({ben})}}));
  const Channel& talk = server.world.channels.at(id_of(opened.body["id"]));
  join_voice(server.world, talk, ben);
  set_ringing(server.world, talk, {server.person("ana").id}, true);
  server.settle();
  REQUIRE(voice_call::incoming_ring(ana.app) == talk.id);

  server.gateway.hold(true);
  voice_call::accept_call(ana.app, talk.id);
  bool runs = false;
  SUBCASE("it has ended") {
    leave_voice(server.world, ben);
  }
  SUBCASE("it goes on") {
    runs = true;
  }
  server.gateway.forget();
  server.gateway.hold(false);
  CHECK(server.until(
      [&] { return voice_call::is_connected(ana.app) == runs && voice_call::is_in(ana.app, talk.id) == runs; }));
  CHECK(people_in_voice(server.world, talk.id).size() == (runs ? 2 : 0));
}

TEST_CASE("whoever comes too late to a call isn't brought back to another that has ended, too") {
  testing::Server server;
  testing::MadeCalls calls{server};
  testing::SignedIn ana{server, "ana"};
  const auto call_with = [&](const char* name) -> const Channel& {
    const Snowflake person = server.person(name).id;
    const auto opened =
        server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", json::list({person})}}));
    const Channel& talk = server.world.channels.at(id_of(opened.body["id"]));
    join_voice(server.world, talk, person);
    server.settle();
    return talk;
  };
  const Channel &first = call_with("ben"), &second = call_with("dan");
  voice_call::join_voice(ana.app, first.id);
  server.settle();
  bool runs = false;
  SUBCASE("it has ended") {
    leave_voice(server.world, server.person("ben").id);
    server.settle();
  }
  SUBCASE("it goes on") {
    runs = true;
  }
  voice_call::accept_call(ana.app, second.id);
  leave_voice(server.world, server.person("dan").id);
  server.settle();
  CHECK(bool(voice_call::current(ana.app)) == runs);
  CHECK(people_in_voice(server.world, first.id).size() == (runs ? 2 : 0));
  CHECK(people_in_voice(server.world, second.id).empty());
}

TEST_CASE("whoever goes on with the phone while this computer has no line isn't taken back by its return") {
  testing::Server server;
  testing::MadeCalls calls{server};
  testing::SignedIn ana{server, "ana"};
  const Snowflake me = server.person("ana").id, ben = server.person("ben").id;
  const auto opened = server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", json::list({ben})}}));
  const Channel* channel = &server.channel(LOUNGE);
  bool is_forgotten = false, has_phone = true;
  SUBCASE("in a server") {}
  SUBCASE("in a private call, after a long time") {
    channel = &server.world.channels.at(id_of(opened.body["id"]));
    is_forgotten = true;
  }
  SUBCASE("unless there is none") {
    has_phone = false;
  }
  join_voice(server.world, *channel, ben);
  server.settle();
  voice_call::join_voice(ana.app, channel->id);
  server.settle();
  REQUIRE(voice_call::is_connected(ana.app));

  server.fault("/gateway", {.status = 502, .times = 1});
  is_forgotten ? server.gateway.forget() : server.gateway.drop({});
  REQUIRE(server.until([&] { return ana.app.state<app::Session>().connection != app::Connection::Connected; }));
  voice_call::toggle_mute(ana.app);
  if (has_phone) join_voice(server.world, *channel, me, "phone");
  REQUIRE(server.until([&] { return ana.app.state<app::Session>().connection == app::Connection::Connected; }));
  server.settle();
  const VoiceState* const seat = voice_state_of(server.world, me);
  REQUIRE(seat);
  CHECK((seat->session == "phone") == has_phone);
  CHECK(seat->flags["self_mute"].boolean() != has_phone);
  CHECK(bool(voice_call::current(ana.app)) != has_phone);
}

TEST_CASE("whoever goes on in another call with the phone is told so, whatever call they were in here") {
  testing::MadeClock clock;
  testing::Server server;
  testing::MadeCalls calls{server};
  testing::SignedIn ana{server, "ana"};
  const Snowflake me = server.person("ana").id, ben = server.person("ben").id;
  const auto opened = server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", json::list({ben})}}));
  voice_call::join_voice(ana.app, id_of(opened.body["id"]));
  server.settle();
  REQUIRE(voice_call::is_connected(ana.app));
  join_voice(server.world, server.channel(LOUNGE), me, "phone");
  server.settle();
  clock.pass(std::chrono::seconds(1));
  server.settle();
  CHECK_FALSE(voice_call::current(ana.app));
  CHECK(ana.app.state<app::Toasts>().list.back().text.shown() == "You joined voice on another device.");
}

TEST_CASE("whoever mutes themselves as the line ends is shown as muted once it is back") {
  testing::MadeClock clock;
  testing::Server server;
  testing::MadeCalls calls{server};
  testing::SignedIn ana{server, "ana"};
  voice_call::join_voice(ana.app, LOUNGE);
  server.settle();
  voice_call::toggle_mute(ana.app);
  clock.pass(std::chrono::minutes(5));  // the computer sleeps
  server.settle();
  CHECK(voice_state_of(server.world, server.person("ana").id)->flags["self_mute"].boolean());
}
