/*
 * Checks a stream's sound from programs to packets. Sharer drives a SoundTrack over a pair of test
 * lines with tones of known pitch, so that channels and pauses show in what is sent. FakeDesktop
 * has a clock that only its watch() moves, so the choice of programs, the mixing and the retries
 * can be checked exactly. The last case needs a real sound server with pacat and pactl.
 */
#include "platform/sound_server_test.h"
#include "voice/audio/talkers_test.h"
#include "voice/stream/sound_targets.h"
#include "voice/stream/sound_track.h"

using namespace voice;
using namespace voice::testing;
using desktop_sound::Player;
using desktop_sound::Tap;

namespace {

// Each block starts at time 0. At 500 and 1000 Hz it holds whole periods, 10 and 20 in 20 ms, so
// blocks in a row join without a break.
StereoBlock stereo_of(const Signal& left, const Signal& right) {
  StereoBlock block;
  for (size_t i = 0; i < block.size(); ++i) block[i] = (i % 2 ? right : left)(double(i / 2) / SAMPLE_RATE);
  return block;
}

std::vector<float> left_of(std::span<const float> stereo) {
  std::vector<float> left;
  for (size_t i = 0; i < stereo.size(); i += 2) left.push_back(stereo[i]);
  return left;
}

struct Sharer {
  Sharer() { pair.a.add(track); }

  void play(std::chrono::milliseconds time) {
    pair.run(time, [this] { capture->push(stereo_of(tone(500), tone(1000))); });
  }

  LinePair pair;
  // Owned by the track, and declared before it because members are initialized in this order.
  SoundCapture* capture = new SoundCapture;
  SoundTrack track{std::unique_ptr<SoundCapture>(capture)};
};

// We are process 10, started by 5.
struct FakeDesktop : desktop_sound::Desktop {
  struct FakeTap : Tap {
    FakeTap(FakeDesktop& desktop, uint32_t id) : desktop(desktop), id(id) { desktop.tapped.insert(id); }
    ~FakeTap() override { desktop.tapped.erase(id); }
    State state() override { return desktop.tap_state; }
    void read(std::deque<float>& onto) override {
      // What waits is handed over once. Multiples of 0.25 are exact in a float, so sums can be
      // compared with ==.
      onto.resize(onto.size() + std::exchange(desktop.waiting[id], 0), 0.25f);
    }

    FakeDesktop& desktop;
    uint32_t id;
  };

  Result<std::vector<Player>> players() override { return listed; }
  std::unique_ptr<Tap> tap(const Player& player) override {
    tapped_at_ms.push_back((now - Time{}) / 1ms);
    return std::make_unique<FakeTap>(*this, player.id);
  }
  bool wait_for_change(Time) override { return false; }
  int own_process() override { return 10; }
  std::optional<int> parent_of(int process) override {
    // A process not in the map is a child of 1, and 1 % 1 makes 0, the end of the chain.
    return parents.contains(process) ? parents[process] : 1 % process;
  }

  Result<void> watch(std::chrono::milliseconds time) {
    // Calls at now, 250 ms later and so on, but not at the end itself: 250 ms means one call, 1 s
    // four. An error leaves the clock where it was.
    for (const Time end = now + time; now < end; now += 250ms)
      if (const auto watching = targets.watch(now); !watching) return watching;
    return {};
  }

  Result<std::vector<Player>> listed;
  std::map<int, int> parents{{10, 5}};
  Tap::State tap_state = Tap::State::Running;
  std::map<uint32_t, size_t> waiting;
  std::set<uint32_t> tapped;
  std::vector<int64_t> tapped_at_ms;
  Time now;
  // Last, so that it is destroyed first: closing its taps still changes tapped.
  SoundTargets targets{*this};
};

}

TEST_CASE("a stream's sound is announced and sent in stereo, a packet a tick") {
  Sharer sharer;
  sharer.pair.set_flow(Flow::Flowing);
  sharer.play(200ms);

  const std::vector<Rtp>& sent = sharer.pair.a.sent;
  REQUIRE(sent.size() == 10);
  CHECK(sharer.pair.a.said_speaking == std::vector<uint8_t>{2});
  CHECK(sent.back().is_stream_sound);
  CHECK(sent.back().timestamp == 9 * BLOCK_SAMPLES);
  audio::Decoder decoder = audio::Decoder::make(2).value();
  StereoBlock decoded;
  for (const Rtp& packet : sent) REQUIRE(decoder.decode(packet.payload, decoded) == BLOCK_SAMPLES);
  CHECK(strength_of(500, left_of(decoded)) > 0.28);
  CHECK(strength_of(1000, left_of(decoded)) < 0.02);
}

TEST_CASE("a stream's sound pauses while keys change, and what was played meanwhile is never sent") {
  Sharer sharer;
  sharer.pair.set_flow(Flow::Flowing);
  sharer.play(100ms);
  sharer.pair.set_flow(Flow::Changing);
  sharer.play(100ms);
  // Pushed after the last tick of the pause, so only flow() can drop it.
  sharer.capture->push(stereo_of(tone(500), tone(500)));
  sharer.pair.set_flow(Flow::Flowing);
  sharer.pair.run(100ms);
  CHECK(sharer.pair.a.sent.size() == 5);

  sharer.pair.a.fails_to_encrypt = true;
  sharer.play(20ms);
  CHECK(sharer.pair.a.said_speaking == std::vector<uint8_t>{2, 2});
  CHECK(sharer.pair.a.sent.size() == 5);
  CHECK(sharer.pair.a.ended);
}

TEST_CASE("captured sound is kept for 100 ms at most, within full scale") {
  SoundCapture capture;
  capture.push(std::vector<float>(6000, NAN));
  capture.push(std::vector<float>(6000, 3.f));

  // Of 12000 samples the oldest 2400 are gone, leaving 3600 from NAN and 6000 from 3. The first
  // block of 1920 ends among the former, the second among the latter, and three more use up the
  // 9600.
  CHECK(capture.take().value().back() == 0);
  CHECK(capture.take().value().back() == 1);
  for (int i = 0; i < 3; ++i) CHECK(capture.take());
  CHECK_FALSE(capture.take());
}

TEST_CASE("no sound of the client's own family is shared, even of an orphan") {
  FakeDesktop desktop;
  desktop.parents = {{10, 5}, {11, 10}, {12, 11}, {20, 5}, {30, 31}, {31, 30}};
  desktop.listed = {{1, 10}, {2, 12}, {3, 5}, {4, std::nullopt}, {5, 20}, {6, 30}};
  REQUIRE(desktop.watch(250ms));
  // Only 20 and 30 are strangers: 12 descends from us through 11, 5 started us, and one player
  // names no process. 20 is merely a sibling, and the circle of 30 and 31 has to end.
  CHECK(desktop.tapped == std::set<uint32_t>{5, 6});

  // The chain of 12 no longer leads to us, so it is known only from the first watch().
  desktop.parents[12] = 1;
  desktop.listed->pop_back();
  REQUIRE(desktop.watch(250ms));
  CHECK(desktop.tapped == std::set<uint32_t>{5});
}

TEST_CASE("sixteen programs are shared at most, and one that plays takes the place of one that pauses") {
  FakeDesktop desktop;
  for (uint32_t id = 1; id <= 16; ++id) desktop.listed->push_back({id, 100 + int(id), id != 3});
  REQUIRE(desktop.watch(250ms));
  for (uint32_t id = 17; id <= 18; ++id) desktop.listed->push_back({id, 100 + int(id), true});
  REQUIRE(desktop.watch(1s));

  // 17 takes the place of 3, the only one paused; 18 finds none paused and gets no tap.
  CHECK(desktop.tapped_at_ms.size() == 17);
  CHECK((desktop.tapped.contains(17) && !desktop.tapped.contains(3)));
}

TEST_CASE("programs are summed once each has 40 ms in hand") {
  FakeDesktop desktop;
  desktop.listed = {{1, 21, true}, {2, 22, true}};
  REQUIRE(desktop.watch(250ms));
  const auto mixed = [&](size_t first, size_t second) {
    desktop.waiting = {{1, first}, {2, second}};
    Block chunk{};
    desktop.targets.mix_into(chunk, desktop.now);
    return chunk.back();
  };

  // The second lacks 20 samples of 3840, so only the first is heard and goes down to 2880. Three
  // more chunks of 960 empty it, and at the fifth it falls silent.
  CHECK(mixed(3840, 3820) == 0.25f);
  CHECK(mixed(0, 20) == 0.5f);
  CHECK(mixed(0, 960) == 0.5f);
  CHECK(mixed(0, 960) == 0.5f);
  CHECK(mixed(0, 960) == 0.25f);
  CHECK(mixed(960, 960) == 0.25f);  // the first has run dry and fills up again

  desktop.listed->pop_back();  // the second ends, and is heard to its end
  REQUIRE(desktop.watch(250ms));
  CHECK(desktop.tapped == std::set<uint32_t>{1});
  for (int i = 0; i < 3; ++i) CHECK(mixed(0, 0) == 0.25f);
  CHECK(mixed(0, 0) == 0);
}

TEST_CASE("a program that has played unheard is heard at once, with 40 ms in hand, and nothing from before a pause") {
  FakeDesktop desktop;
  desktop.listed = {{1, 21, true}};
  REQUIRE(desktop.watch(250ms));
  const auto mixed = [&](size_t waiting) {
    desktop.waiting[1] = waiting;
    Block chunk{};
    desktop.targets.mix_into(chunk, desktop.now);
    return chunk.back();
  };
  const auto pass_over = [&](size_t waiting) {
    desktop.waiting[1] = waiting;
    desktop.targets.pass_over(desktop.now);
  };

  // pass_over() keeps the newest 3840 of what comes, which makes four chunks.
  for (int i = 0; i < 3; ++i) pass_over(9600);
  for (int late = 0; late < 4; ++late) CHECK(mixed(0) == 0.25f);
  CHECK(mixed(0) == 0);

  pass_over(9600);
  pass_over(0);
  CHECK(mixed(0) == 0);
}

TEST_CASE("a failing capture is tried ever more slowly, and given up only if none ever worked") {
  FakeDesktop desktop;
  desktop.listed = {{1, 21, true}};
  SUBCASE("never worked") {
    desktop.tap_state = Tap::State::Failed;
    CHECK(desktop.watch(8s));
    // Each failure is seen 250 ms after the try, then comes a wait of 250, 500, 1000 and twice
    // 2000 ms. The first is seen at 250, so the 8 s of patience end at 8250.
    CHECK(desktop.tapped_at_ms == std::vector<int64_t>{0, 500, 1250, 2500, 4750, 7000});
    CHECK_FALSE(desktop.watch(1s));
  }
  SUBCASE("worked, but fell silent and then failed") {
    CHECK(desktop.watch(5s));
    // The tap runs but nothing is read from it, so after 4 s it counts as stale, and 250 ms later
    // a new one is made.
    CHECK(desktop.tapped_at_ms == std::vector<int64_t>{0, 4250});
    desktop.tap_state = Tap::State::Failed;
    CHECK(desktop.watch(60s));
  }
  SUBCASE("the sound server is away for five seconds") {
    CHECK(desktop.watch(250ms));
    desktop.listed = std::unexpected(base::Error{"gone"});
    CHECK(desktop.watch(19 * 250ms));
    CHECK_FALSE(desktop.watch(250ms));
  }
}

TEST_CASE("of two programs that play on a real sound server, only the stranger is shared") {
  sound_test::SoundServer server;
  server.plug_in("desk");
  const auto player = [&](float hertz) {
    const StereoBlock block = stereo_of(tone(hertz), tone(hertz));
    std::string bytes;
    for (int i = 0; i < 1500; ++i) bytes.append(reinterpret_cast<const char*>(block.data()), sizeof block);
    const files::Path file = server.folder / std::to_string(hertz);
    REQUIRE(files::replace(file, bytes));
    return "pacat -d desk --format=float32le --rate=48000 --latency-msec=100 " + file.string() + " >/dev/null 2>&1";
  };
  // popen() makes this player a descendant of ours, so its 500 Hz must not be shared.
  FILE* child = popen(player(500).c_str(), "r");
  server.shell(player(1000) + " &");  // its shell ends, so it is no child of ours
  REQUIRE(sound_test::comes_true([] { return output_of("pactl list short sink-inputs | wc -l") == "2\n"; }));

  const auto capture = SoundCapture::of_desktop();
  std::vector<float> heard;
  CHECK(sound_test::comes_true([&] {
    // Only blocks with the stranger's tone count, so that silence cannot pass for a missing 500
    // Hz.
    while (const auto block = capture->take())
      if (const auto left = left_of(*block); strength_of(1000, left) > 0.29)
        heard.insert(heard.end(), left.begin(), left.end());
    return heard.size() >= SAMPLE_RATE / 2;
  }));
  CHECK(strength_of(500, heard) < 0.01);

  server.stop();  // which ends both players
  // pclose() waits for the player to end, so the server has to stop first.
  pclose(child);
}
