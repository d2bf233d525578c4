/*
 * Plays gateway messages and HTTP requests of several people against the test server's voice
 * handling, and checks which dispatches each person gets. Voices takes the place of the gateway
 * connection: it sets World::tell, so every dispatch lands in `names` (the order of arrival) and
 * in `last` (the newest data by name). Messages go straight to the hear functions of the subjects.
 * Since heard() empties what it returns, the order of the checks within a test matters.
 */
#include <doctest/doctest.h>
#include <fmt/format.h>

#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/local_server.h"
#include "discord/testing/routes.h"
#include "discord/testing/voice_states.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

struct Voices : LocalServer {
  Voices() {
    // Filed by name rather than id, so that the tests can speak of "ben"; at() throws if a
    // dispatch goes to somebody who doesn't exist.
    world.tell = [this](Snowflake to, std::string_view name, const Value& data) {
      const std::string& who = world.people.at(to).name;
      names[who] += fmt::format("{}{}", names[who].empty() ? "" : " ", name);
      last[who][std::string(name)] = data;
    };
    world.state<VoiceRooms>().dismiss = [this](uint64_t, uint64_t) { ++dismissals; };
  }

  // The session stands for one of a person's connections, so a test can let the same person act
  // from two of them.
  void say(std::string_view who, int op, const Value& d, std::string_view session = "first") {
    for (const Subject* subject : subjects())
      if (subject->hear) subject->hear(world, person(who), session, op, d);
  }
  void join(std::string_view who, Snowflake id, std::string_view session = "first") {
    say(who, 4, object({{"guild_id", channel(id).guild}, {"channel_id", id}}), session);
  }
  // Speaks for the session "first" whichever session holds the voice state, which the first test
  // relies on.
  void leave(std::string_view who) { say(who, 4, object({{"channel_id", nullptr}})); }

  std::string heard(const std::string& who) { return std::exchange(names[who], {}); }  // since the last question

  std::map<std::string, std::string> names;
  std::map<std::string, std::map<std::string, Value>> last;
  int dismissals = 0;
};

TEST_CASE_FIXTURE(Voices,
                  "test server: a join names a voice server, a mute doesn't, and a refused join gets no answer") {
  join("ben", LOUNGE);
  CHECK(heard("ben") == "VOICE_STATE_UPDATE VOICE_SERVER_UPDATE");
  CHECK(heard("ana") == "VOICE_STATE_UPDATE");
  CHECK(last["ben"]["VOICE_STATE_UPDATE"]["session_id"].text() == "first");
  say("ben", 4, object({{"guild_id", KITCHEN}, {"channel_id", LOUNGE}, {"self_mute", true}}));
  CHECK(heard("ben") == "VOICE_STATE_UPDATE");
  CHECK(voice_state_records(world, guild(KITCHEN)).items()[0]["self_mute"].boolean());

  // ben already fills the limit of 1. That he hears nothing of the three joins below shows that
  // none of them took effect.
  channel(LOUNGE).record.set("user_limit", 1);
  join("dan", LOUNGE);
  join("finn", LOUNGE);
  join("eve", GENERAL);
  CHECK(heard("ben") == "");

  join("ben", LOUNGE, "second");
  leave("ben");  // from the session that was replaced
  // One dismissal for both steps: the second session takes over from the first, whose late leave
  // then changes nothing.
  CHECK(dismissals == 1);
  CHECK(voice_state_of(world, person("ben").id)->session == "second");
  // Removing the channel puts ben out, which is told like a leave and counts as the second
  // dismissal.
  remove_channel(world, channel(LOUNGE));
  CHECK(last["ana"]["VOICE_STATE_UPDATE"]["channel_id"].is_null());
  CHECK(dismissals == 2);
}

TEST_CASE_FIXTURE(Voices, "test server: a moderator moves a member to another voice channel") {
  const Snowflake cellar = add_channel(world, guild(KITCHEN), object({{"type", 2}, {"name", "Cellar"}})).id;
  join("ben", LOUNGE);
  ask("ana", "PATCH", fmt::format("/guilds/100/members/{}", person("ben").id.value), object({{"channel_id", cellar}}));
  CHECK(voice_state_of(world, person("ben").id)->channel == cellar);
  CHECK(last["ben"]["VOICE_STATE_UPDATE"]["channel_id"] == Value(cellar));
}

TEST_CASE_FIXTURE(Voices, "test server: a call rings until it is taken or declined, and ends with its last member") {
  const Value others = json::list({person("ben").id, person("cleo").id});
  const Snowflake group = id_of(ask("ana", "POST", "/users/@me/channels", object({{"recipients", others}})).body["id"]);
  const std::string path = fmt::format("/channels/{}/call", group.value);
  // Reads the newest CALL_UPDATE that ana got, so it is the number of people still ringing at that
  // moment.
  const auto rung = [&] { return last["ana"]["CALL_UPDATE"]["ringing"].items().size(); };

  join("ana", group);
  CHECK(heard("ben") == "CHANNEL_CREATE VOICE_STATE_UPDATE CALL_CREATE MESSAGE_CREATE");
  CHECK_FALSE(last["ana"]["VOICE_SERVER_UPDATE"].has("guild_id"));
  // Null recipients ring everyone else in the group, here ben and cleo; then cleo declines (1
  // left) and ben answers (0 left).
  ask("ana", "POST", path + "/ring", object({{"recipients", nullptr}}));
  CHECK(rung() == 2);
  ask("cleo", "POST", path + "/stop-ringing", object({}));
  CHECK(rung() == 1);
  join("ben", group);
  CHECK(rung() == 0);

  // ben is still in the call, so it goes on. His join of LOUNGE then takes him out as well, which
  // ends it.
  leave("ana");
  CHECK(call_records(world, person("cleo").id).size() == 1);
  join("ben", LOUNGE);
  CHECK(last["cleo"].contains("CALL_DELETE"));
  const Value& call = last["cleo"]["MESSAGE_UPDATE"]["call"];
  CHECK((call["participants"].items().size() == 2 && !call["ended_timestamp"].is_null()));
}

TEST_CASE_FIXTURE(Voices,
                  "test server: a stream is watched from its channel, and ends for all when its streamer goes") {
  join("ana", LOUNGE);
  join("ben", LOUNGE);
  say("ana", 18, object({{"type", "guild"}, {"guild_id", KITCHEN}, {"channel_id", LOUNGE}}));
  // A copy, so that later dispatches stored in `last` can't change what cleo and ben send below.
  const Value stream = last["ana"]["STREAM_CREATE"];
  CHECK(stream["stream_key"].text() == fmt::format("guild:100:121:{}", person("ana").id.value));
  CHECK(id_of(stream["rtc_channel_id"]).value == id_of(stream["rtc_server_id"]).value - 1);
  CHECK(last["ben"]["VOICE_STATE_UPDATE"]["self_stream"].boolean());

  names.clear();
  // cleo hasn't joined LOUNGE, so she is refused, while ben, who is in it, may watch.
  say("cleo", 20, stream);
  CHECK(last["cleo"]["STREAM_DELETE"]["reason"].text() == "unauthorized");
  say("ben", 20, stream);
  CHECK(heard("ben") == "STREAM_CREATE STREAM_SERVER_UPDATE");
  CHECK(last["ana"]["STREAM_UPDATE"]["viewer_ids"] == json::list({person("ben").id}));

  leave("ana");
  CHECK(heard("ben").starts_with("STREAM_DELETE"));
  CHECK(dismissals == 3);
}

}
}
