#include <algorithm>
#include <atomic>
#include <random>
#include <thread>

#include <doctest/doctest.h>

#include "voice/testing/party.h"
#include "voice/testing/weather.h"

using namespace voice;
using namespace voice::testing;
using namespace std::chrono_literals;
using Kind = share::SourceId::Kind;

namespace {

constexpr uint64_t STREAM = 301;
constexpr float NOT_THERE = 0.04f;  // of a tone that is hummed at 0.15

// A server that looks into every frame. At the end it must have no complaints.
struct Room {
  Room() {
    server.tap([this](const Tapped& packet) { inspect(packet); });
  }
  ~Room() {
    for (Member* member : {&ana, &ben, &cleo}) {
      member->leave();
      member->engine->finish(1min);
    }
    for (const std::string& complaint : server.complaints()) FAIL_CHECK(complaint);
  }

  // An encrypted frame ends in a mark.
  void inspect(const Tapped& packet) {
    constexpr std::string_view MARK = "\xFA\xFA", SILENCE = "\xF8\xFF\xFE";
    const bool ends_frame =
        packet.type == RTP_OPUS ? packet.payload != SILENCE : packet.type == RTP_H264 && packet.marker;
    // A last fragment may hold a single byte of the frame.
    const bool is_marked = packet.payload.ends_with(packet.payload.size() > 3 ? MARK : MARK.substr(1));
    if (ends_frame) ++(is_marked ? encrypted_frames : clear_frames);
  }

  std::atomic<int> encrypted_frames = 0, clear_frames = 0;
  VoiceServer server;
  Member ana{server, 1}, ben{server, 2}, cleo{server, 3};

  void join(std::initializer_list<Member*> members) {
    for (Member* member : members) member->join();
    for (Member* member : members) REQUIRE_MESSAGE(member->events.connects(), member->events.end());
  }
};

bool has_said(const Events& events, std::string_view status) {
  return std::ranges::count(events.all<Status>(), status, &Status::text) > 0;
}

}

TEST_CASE_FIXTURE(Room, "engine: a plain call carries voices, and says that it is plain") {
  server.set_plain();
  join({&ana, &ben});
  CHECK(ana.hears({ben.voice()}));
  CHECK(ben.hears({ana.voice()}));
  CHECK_FALSE(ana.events.all<Connected>().at(0).encrypted);
  CHECK(clear_frames > 0);
}

TEST_CASE_FIXTURE(Room, "engine: the first waits alone, others come and go, and the keys follow") {
  join({&ana});
  CHECK(has_said(ana.events, "waiting for a peer"));
  join({&ben});
  CHECK(ben.hears({ana.voice()}));
  join({&cleo});
  CHECK(cleo.hears({ana.voice(), ben.voice()}));
  CHECK(ana.hears({ben.voice(), cleo.voice()}));

  ana.leave();
  CHECK(ana.events.end() == "stopped");
  CHECK(eventually([&] { return !ben.events.all<UserLeft>().empty(); }));
  CHECK(ben.stops_hearing(ana.voice()));
  CHECK(ben.hears({cleo.voice()}));

  cleo.leave();
  CHECK(eventually([&] { return has_said(ben.events, "waiting for a peer"); }));
  join({&ana});
  CHECK(ben.hears({ana.voice()}));
  CHECK(ben.events.all<Connected>().size() == 1);
  CHECK(ben.events.all<UserJoined>().size() == 3);
  CHECK(clear_frames == 0);
}

TEST_CASE_FIXTURE(Room, "engine: two channels of one server are two calls") {
  join({&ana, &ben});
  cleo.call = cleo.engine->make_call({}, [] {});
  cleo.call->connect(cleo.login(Member::SERVER, Member::CHANNEL + 1), cleo.events);
  REQUIRE(cleo.events.connects());
  CHECK(ana.hears({ben.voice()}));
  CHECK(cleo.events.all<UserJoined>().empty());
}

TEST_CASE_FIXTURE(Room, "engine: mute, deafen and a volume hold at once") {
  join({&ana, &ben});
  REQUIRE(ben.hears({ana.voice()}));
  CHECK(eventually([&] { return std::ranges::count(ben.events.all<Speaking>(), ana.user, &Speaking::user) > 0; }));
  const std::pair<Member*, CallSettings> silencers[]{
      {&ana, {.self_mute = true}}, {&ben, {.self_deaf = true}}, {&ben, {.percent = {{ana.user, 0}}}}};
  for (const auto& [member, settings] : silencers) {
    member->call->apply(settings);
    CHECK(ben.stops_hearing(ana.voice()));
    member->call->apply({});
    CHECK(ben.hears({ana.voice()}));
  }
}

TEST_CASE_FIXTURE(Room, "engine: a call outlives a cut socket and a spoilt commit, but not a dismissal") {
  join({&ana, &ben});
  REQUIRE(ben.hears({ana.voice()}));
  ana.show_camera();
  server.cut(ana.user);
  CHECK(eventually([&] { return server.counts().resumed == 1; }));
  CHECK(ben.hears({ana.voice()}));

  server.spoil_next_commit(ben.user);
  join({&cleo});
  CHECK(eventually([&] { return server.counts().refused_commits == 1; }));
  CHECK(ben.hears({ana.voice(), cleo.voice()}));
  CHECK(cleo.hears({ana.voice(), ben.voice()}));
  CHECK(ben.sees(ana.user));

  server.dismiss(Member::SERVER, ana.user);
  CHECK(ana.events.end() == "Discord disconnected this device from the call");
  CHECK(eventually([&] { return ana.devices.open_ids().empty(); }));
  CHECK_FALSE(ana.call->set_camera(nullptr));
}

TEST_CASE_FIXTURE(Room, "engine: keys settle after people have come and gone faster than the server answers") {
  Member dora(server, 4), emil(server, 5);
  Member* const restless[]{&ben, &cleo, &dora, &emil};
  join({&ana});
  server.delay_signals(ben.user, 40ms);
  server.delay_signals(dora.user, 15ms);
  std::mt19937 dice(1);
  for (int step = 0; step < 60; ++step) {
    Member& member = *restless[dice() % std::size(restless)];
    member.call ? member.leave() : member.join();
    if (!member.call) member.engine->finish(1min);  // or the next connection might reach the server before this one
    std::this_thread::sleep_for(dice() % 50 * 1ms);
  }

  for (Member* member : restless)
    if (!member->call) member->join();
  CHECK(ana.hears({ben.voice(), cleo.voice(), dora.voice(), emil.voice()}));
  for (Member* member : restless) CHECK_MESSAGE(member->hears({ana.voice()}), member->events.end());
  CHECK(clear_frames == 0);
}

TEST_CASE_FIXTURE(Room, "engine: a call goes on without its devices, and takes them up when they are back") {
  join({&ana, &ben});
  REQUIRE(ben.hears({ana.voice()}));
  const audio_devices::List plugged = ana.devices.list();
  ana.devices.set_list({});
  CHECK(ben.stops_hearing(ana.voice()));
  ana.devices.set_list(plugged);
  CHECK(ben.hears({ana.voice()}));
  CHECK(ana.hears({ben.voice()}));
}

TEST_CASE_FIXTURE(Room, "engine: a microphone test plays the user back until it is dropped") {
  auto test = ana.engine->test_microphone();
  CHECK(eventually([&] { return test->level_db() > -30 && ana.loudest_ever(ana.voice()) > NOT_THERE; }));
  test.reset();
  CHECK(eventually([&] { return ana.devices.open_ids().empty(); }));
}

TEST_CASE_FIXTURE(Room, "engine: a camera is seen, moves along to another server, and closes when it is turned off") {
  join({&ana, &ben});
  ana.show_camera();
  CHECK(ben.sees(ana.user));

  const Events before = ana.events;
  for (Member* member : {&ana, &ben}) member->join(Member::SERVER + 1);
  CHECK(before.end() == "stopped");
  CHECK(ben.hears({ana.voice()}));
  CHECK(ben.sees(ana.user));

  CHECK(ana.call->set_camera(nullptr));
  CHECK(eventually([&] { return !ana.sources.clip(Kind::Camera) && !ben.call->remote_video()->latest(ana.user); }));
  CHECK(clear_frames == 0);
}

TEST_CASE_FIXTURE(Room,
                  "engine: a stream is live without viewers, is seen and heard with one, and ends with its call") {
  join({&ana, &ben});
  const Events sent, watched;
  const auto stream = ana.go_live(STREAM, sent);
  REQUIRE(sent.connects());
  const auto view = ben.watch(STREAM, watched);
  CHECK(Member::sees_moving([&] { return view->latest(); }));
  CHECK(ben.hears({ana.voice(), ana.desktop_tone()}));
  CHECK(view->stats().width == 480);
  view->set_volume(0);
  CHECK(ben.stops_hearing(ana.desktop_tone()));

  ana.leave();
  CHECK(sent.end() == "stopped");
  CHECK(sent.all<Connected>().size() == 1);
  CHECK(eventually([&] { return !ana.sources.clip(Kind::Display); }));
  CHECK(clear_frames == 0);
}

TEST_CASE_FIXTURE(Room, "engine: a screen that is shared without its sound is seen, and not heard") {
  join({&ana, &ben});
  const ShareWish silent{.source_id = "display:1", .with_audio = false};
  const auto stream = ana.call->go_live(ana.login(STREAM, STREAM - 1), silent, Events());
  const auto view = ben.watch(STREAM, Events());
  CHECK(Member::sees_moving([&] { return view->latest(); }));
  CHECK(ben.hears({ana.voice()}));
  CHECK(ben.loudest_ever(ana.desktop_tone()) < NOT_THERE);
}

TEST_CASE_FIXTURE(Room, "engine: what can't begin, or loses its screen, ends with the reason") {
  ana.call = ana.engine->make_call({}, [] {});
  ana.call->connect({.endpoint = "evil.example", .user = ana.user}, ana.events);
  CHECK(ana.events.end() == "Voice endpoint is outside Discord media");
  CHECK(ana.events.all<Ended>().front().failure->kind == Failure::Final);

  for (const auto& [source, why] :
       {std::pair{"window:0", "Unknown screen source"}, {"window:9", "The source is gone"}}) {
    const Events events;
    const auto stream = ana.go_live(STREAM, events, source);
    CHECK(events.end() == why);
  }

  const Events events;
  const auto stream = ana.go_live(STREAM, events);
  REQUIRE(events.connects());
  ana.sources.clip(Kind::Display)->end("The window was closed");
  CHECK(events.end() == "The window was closed");
}

TEST_CASE_FIXTURE(Room,
                  "engine: three hear and see each other and a screen in bad weather, and the server sees nothing") {
  for (const auto way : {VoiceServer::Up, VoiceServer::Down})
    server.set_weather(
        VoiceServer::EVERYBODY, way,
        {.loss = 0.03, .duplicate = 0.01, .reorder = 0.02, .delay = 10ms, .jitter = 20ms, .seed = 7u + way});
  const auto all_is_well_for = [&](Member& member, WatchedStream* view) {
    CAPTURE(member.user);
    for (Member* other : {&ana, &ben, &cleo}) {
      if (other == &member) continue;
      CHECK(member.hears({other->voice()}));
      CHECK(member.sees(other->user));
    }
    if (!view) return;
    CHECK(Member::sees_moving([&] { return view->latest(); }));
    CHECK(member.hears({ana.desktop_tone()}));
  };

  join({&ana, &ben, &cleo});
  for (Member* member : {&ana, &ben, &cleo}) member->show_camera();
  const Events sent, watched;
  const auto stream = ana.go_live(STREAM, sent);
  const auto bens_view = ben.watch(STREAM, watched);
  auto cleos_view = cleo.watch(STREAM, Events());
  all_is_well_for(ana, nullptr);
  all_is_well_for(ben, bens_view.get());
  all_is_well_for(cleo, cleos_view.get());

  cleo.leave();
  CHECK(cleo.events.end() == "stopped");
  CHECK(ben.stops_hearing(cleo.voice()));
  CHECK(eventually([&] { return !ben.call->remote_video()->latest(cleo.user); }));
  CHECK(ben.hears({ana.voice(), ana.desktop_tone()}));

  join({&cleo});
  cleo.show_camera();
  cleos_view = cleo.watch(STREAM, Events());
  all_is_well_for(cleo, cleos_view.get());
  all_is_well_for(ben, bens_view.get());
  all_is_well_for(ana, nullptr);

  for (Member* member : {&ana, &ben, &cleo}) {
    CHECK(member->loudest_ever(member->voice()) < NOT_THERE);
    CHECK(member->events.all<Connected>().at(0).encrypted);
    CHECK_FALSE(member->events.has_ended());
  }
  CHECK(ana.loudest_ever(ana.desktop_tone()) < NOT_THERE);
  CHECK_FALSE(sent.has_ended());
  CHECK_FALSE(watched.has_ended());
  CHECK(server.counts().lost > 0);
  CHECK(server.counts().resent_packets > 0);
  CHECK(encrypted_frames > 0);
  CHECK(clear_frames == 0);
}
