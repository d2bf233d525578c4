/*
 * Drives a Presence and reads the results from payload(), so what would be sent is checked without
 * a connection. Most cases pass in their own moments instead of waiting. Only the last one runs an
 * event loop, because its timer has to fire.
 */
#include <doctest/doctest.h>

#include "net/runtime.h"
#include "services/presence/activity_clock.h"
#include "services/presence/presence.h"

using json::object, json::Value;
using presence::Presence, presence::PresenceUpdate;
using namespace std::chrono_literals;

namespace {

Value playing(const char* name, Value details, uint64_t since) {
  return object({{"name", name}, {"type", 0}, {"details", details}, {"created_at", since}});
}

std::string names(const Value& payload) {
  std::string all;
  for (const Value& activity : payload["activities"].items()) all += std::string(activity["name"].text()) + ";";
  return all;
}

}

TEST_CASE("presence: nothing is told before the account is ready, and nothing of an invisible one") {
  Presence me;
  CHECK(me.begin_session({}, {})["status"].text() == "unknown");
  me.set_activities({playing("Chess", nullptr, 1)});
  CHECK(me.payload(0)["activities"].items().empty());

  me.set_and_send({.status = "something new"});
  // An unknown status is told as "online". The game set before the account was ready shows up now
  // as well.
  CHECK(me.payload(0)["status"].text() == "online");
  CHECK(names(me.payload(0)) == "Chess;");
  me.set_and_send({.status = "invisible"});
  CHECK(me.payload(0)["status"].text() == "invisible");
  CHECK(me.payload(0)["activities"].items().empty());
  CHECK(names(me.begin_session({}, {})) == "");
}

TEST_CASE("presence: of two games the one that tells more is shown, after status, before music") {
  Presence me;
  me.begin_session({}, {});
  me.set_and_send({.status = "dnd", .custom_status = discord::model::CustomStatus{.text = "busy"}});
  me.set_music_activity(object({{"name", "Song"}, {"type", 2}}));
  me.set_activities({playing("Chess", nullptr, 9)});
  CHECK(names(me.payload(0)) == "Custom Status;Chess;Song;");
  // Chess is the newest but has no details, so it loses to both others. Go and Shogi are equal in
  // that, and Shogi was created later, at 2 instead of 1.
  me.set_activities({playing("Chess", nullptr, 9), playing("Go", "19 x 19", 1), playing("Shogi", "final", 2)});
  CHECK(names(me.payload(0)) == "Custom Status;Shogi;Song;");
  me.begin_session({}, {});
  me.set_and_send({.status = "online"});
  CHECK(names(me.payload(0)) == "");  // the next account's friends see nothing of this one
}

TEST_CASE("presence: who does nothing for long is idle, until the next deliberate input has counted") {
  Presence me;
  me.begin_session({}, {});
  me.set_and_send({.status = "online", .afk_timeout_s = 300});
  presence::note_activity();
  const uint64_t now = presence::now_ms();
  const auto told = [&](uint64_t moment) {
    me.tick_idle(moment);
    const Value payload = me.payload(moment);
    return std::string(payload["status"].text()) + (payload["afk"].boolean() ? ", away" : "");
  };
  // The timeout is 300 s, so 299 s is still active and 301 s is away. Idle needs more than 600 s.
  CHECK(told(now + 299'000) == "online");
  CHECK(told(now + 301'000) == "online, away");
  CHECK(told(now + 601'000) == "idle, away");

  const toolkit::Event nudge = toolkit::event::PointerMoved{}, letter = toolkit::event::Text{"a"};
  presence::note_input({&nudge, 1});
  // A pointer that moves isn't deliberate input, so the last activity stays where it was.
  CHECK(told(now + 601'000) == "idle, away");
  presence::note_input({&letter, 1});
  // Asks for the very moment at which the letter begins to count, so the test needn't sleep for
  // half a second.
  CHECK(told(presence::latest_input_counts_at()) == "online");

  presence::note_activity();
  const uint64_t set_back = now - 7'200'000;
  // The first call finds the last activity in the future and moves it back to this moment. The
  // next one therefore measures 301 s from there, instead of finding the user active for two more
  // hours.
  CHECK(told(set_back) == "online");
  CHECK(told(set_back + 301'000) == "online, away");
}

TEST_CASE("presence: a custom status ends at its time, and the interface hears of it") {
  const auto main = []() -> net::Task<> {
    Presence me;
    net::Queue<bool> expired;
    me.begin_session({}, [expired]() mutable { expired.push(true); });
    me.set_and_send(
        {.status = "online",
         .custom_status = discord::model::CustomStatus{.text = "lunch", .expires_at_ms = presence::now_ms() + 30}});
    CHECK(names(me.payload(presence::now_ms())) == "Custom Status;");
    // The status ends after 30 ms; the five seconds only keep a failure from hanging the test.
    CHECK(co_await net::within(5s, expired.pop()));
    // At moment 0 the status wouldn't have ended by time, so an empty list shows that
    // expire_status() really removed it.
    CHECK(names(me.payload(0)) == "");
  };
  net::run_loop(main());
}
