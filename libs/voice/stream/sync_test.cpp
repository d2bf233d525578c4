/*
 * Checks, on hand-made times and without a network, how timestamps and arrival times become
 * presentation times, and how the queues behind the plan keep to them. A delay estimate and a plan
 * for each source come first; a tag then carries the plan to the picture queue or to the stream
 * mix. Sound reported as played through a tag shifts the pictures of the same user. Many cases sit
 * in pairs on either side of a limit, such as 370 and 371 ms, so a limit that moves shows at once.
 */
#include <doctest/doctest.h>

#include "voice/stream/mix.h"
#include "voice/stream/playout.h"
#include "voice/stream/sync.h"

namespace voice::stream {
namespace {

using namespace std::chrono_literals;

const Time START{1h};
// Both belong to user 1, which is how the sound's report is found for the pictures.
constexpr StreamSync::Source SOUND{1, 101, Media::Audio}, PICTURES{1, 102, Media::Video};

long milliseconds(Time::duration span) {
  return round<std::chrono::milliseconds>(span).count();
}

TEST_CASE("sync: the delay falls to 60 ms on a calm line and rises to 240 on a rough one") {
  JitterEstimator jitter;
  uint32_t frame = 0;
  // 25 seconds of pictures exactly 100 ms apart, since 9000 ticks at 90 kHz are 100 ms. The delay
  // needs time to sink from its first 100 ms.
  for (; frame < 250; ++frame) jitter.update(frame * 9000, Media::Video, START + frame * 100ms);
  CHECK(milliseconds(jitter.target_delay()) == 60);
  // Odd frames come 90 ms late, so the gaps alternate between 190 and 10 ms while the timestamps
  // still say 100. Three seconds of that must be enough for the full rise.
  for (; frame < 280; ++frame) jitter.update(frame * 9000, Media::Video, START + frame * 100ms + frame % 2 * 90ms);
  CHECK(milliseconds(jitter.target_delay()) == 240);
}

TEST_CASE("sync: a timestamp that can't be followed starts the plan afresh") {
  struct Case {
    StreamSync::Source source;
    int timestamp_ms, arrival_ms, planned_ms;  // after a first one at 0, planned for 100
  };
  // A followed timestamp keeps its distance from the first: 20 ms later gives 120, however late it
  // arrives. A fresh start gives arrival plus 100 instead. Sound at 370 is 250 ms behind its plan
  // of 120 and is still followed; at 371 it isn't, and 371 + 100 = 471. A timestamp 421 ms on
  // would be planned for 521, which is 501 ms after its arrival at 20, so it starts afresh at 120.
  const Case cases[] = {{SOUND, 20, 70, 120},      {SOUND, 0, 900, 100},       {SOUND, -20, 20, 120},
                        {SOUND, 20, 370, 120},     {SOUND, 20, 371, 471},      {SOUND, 421, 20, 120},
                        {PICTURES, 40, 40, 140},   {PICTURES, -5000, 40, 140}, {PICTURES, 5000, 40, 140},
                        {PICTURES, 40, 2000, 2100}};
  for (const auto& [source, timestamp_ms, arrival_ms, planned_ms] : cases) {
    StreamSync sync;
    // The first timestamp lies 16 ticks below the wrap, so the steps forward cross zero. Negative
    // steps rely on unsigned arithmetic wrapping in the same way.
    const uint32_t first = 0xFFFF'FFF0, rate = source.media == Media::Audio ? 48 : 90;
    CHECK(sync.plan(source, first, START).instant == START + 100ms);
    CHECK(milliseconds(sync.plan(source, first + timestamp_ms * rate, START + arrival_ms * 1ms).instant - START) ==
          planned_ms);
  }
}

TEST_CASE("sync: pictures drift to where the sender's reports put them, unless those are implausible") {
  struct Case {
    uint64_t ntp;
    uint32_t rtp;
    int delay_ms;
  };
  // NTP time counts seconds in the upper 32 bits and fractions in the lower.
  constexpr uint64_t SECOND = 1ull << 32, NOON = 1000 * SECOND;
  // The sound's report ties timestamp 0 to NOON. Where the pictures' report ties theirs to an
  // eighth of a second later, they belong at 100 + 125 = 225 ms, and the drift ends 5 ms short, at
  // 220. With 9000 ticks at NOON, timestamp 0 lies 100 ms earlier, so the delay sinks to 5. Two
  // seconds apart, the delay stops at 495, far below 2100; a minute apart, it stays at 100.
  for (const auto [ntp, rtp, delay_ms] : {Case{NOON + SECOND / 8, 0, 220},
                                          {NOON, 9000, 5},
                                          {NOON + 2 * SECOND, 0, 495},
                                          {NOON + 60 * SECOND, 0, 100},
                                          {NOON + 11 * SECOND, 11 * 90'000, 100},
                                          {0, 0, 100}}) {
    StreamSync sync;
    sync.plan(SOUND, 0, START);
    Time planned = sync.plan(PICTURES, 0, START).instant;
    sync.on_sender_report({SOUND.ssrc, NOON, 0}, START);
    sync.on_sender_report({PICTURES.ssrc, ntp, rtp}, START);
    // A quarter of a second older than the one before, it must not replace it. A time of 0 is left
    // alone, because subtracting would wrap it to a huge one.
    sync.on_sender_report({PICTURES.ssrc, ntp - (ntp ? SECOND / 4 : 0), rtp}, START);  // an older one
    for (uint32_t frame = 1; frame <= 250; ++frame) {
      const Time next = sync.plan(PICTURES, frame * 3600, START + frame * 40ms).instant;
      // The drift may bend a 40 ms step by 2.4 ms at most, so that motion stays smooth. Over 250
      // frames that allows 600 ms, enough for the 395 that the longest case needs.
      REQUIRE(abs(next - std::exchange(planned, next) - 40ms) <= 2400us);
    }
    CHECK(milliseconds(planned - (START + 10s)) == delay_ms);
  }
}

TEST_CASE("presentation: pictures wait for the first sound, then follow it while it is heard") {
  StreamSync sync;
  const PresentationTag block = sync.plan(SOUND, 0, START), frame = sync.plan(PICTURES, 0, START);
  CHECK(frame.ready_at(START, 10ms) == START + 90ms);
  sync.observe_audio_arrival(SOUND.ssrc, 0, START);
  // Sound has arrived but none has been played, so the frame is held back beyond its own 90 ms.
  CHECK(frame.ready_at(START, 10ms) == START + 200ms);

  // The first report sets the shift to 80 ms. The one of 1001 ms is ignored, and 240 moves the
  // shift by a sixteenth of the difference: 80 + 160 / 16 = 90.
  block.report_played(block.instant + 80ms);
  block.report_played(block.instant + 1001ms);
  block.report_played(block.instant + 240ms);
  CHECK(frame.adjusted_instant(START + 2s) == frame.instant + 90ms);
  // The last sound was reported for START + 340 ms. Two seconds later the shift lapses and the
  // frame's own plan holds again.
  CHECK(frame.adjusted_instant(START + 2340ms) == frame.instant);

  sync.plan({2, SOUND.ssrc, Media::Audio}, 0, START);  // the SSRC changes hands
  CHECK(block.is_stale());
  CHECK(frame.adjusted_instant(START) == frame.instant);
}

TEST_CASE("playout: a frame that doesn't follow empties the queue, and only a key frame is kept") {
  const auto clock = std::make_shared<PresentationClock>();
  struct Case {
    uint32_t ssrc;
    Time::duration planned, now;
    bool follows;
  };
  // The queued frame is planned for 100 ms. A follower must have the same SSRC, must not be
  // planned earlier, and may lie at most 500 ms ahead of now or 250 ms behind it: 133 is still
  // taken at 383, but not at 384.
  for (const auto [ssrc, planned, now, follows] : {Case{1, 500ms, 0ms, true},
                                                   {1, 501ms, 0ms, false},
                                                   {1, 99ms, 0ms, false},
                                                   {2, 133ms, 0ms, false},
                                                   {1, 133ms, 383ms, true},
                                                   {1, 133ms, 384ms, false}}) {
    for (const bool is_key : {false, true}) {
      VideoPlayout playout;
      playout.push_frame({.ssrc = 1}, clock->tag(START + 100ms), START);
      CHECK(playout.push_frame({.ssrc = ssrc, .is_key = is_key}, clock->tag(START + planned), START + now) ==
            (follows || is_key));
      // Only the frame that was queued is counted here; a refused newcomer shows in the return
      // value alone.
      CHECK(playout.take_discarded() == !follows);
    }
  }
}

TEST_CASE("playout: holds 64 frames or 8 MiB") {
  const auto clock = std::make_shared<PresentationClock>();
  // Small frames meet the limit on number, and four of 2 MiB fill the 8 MiB exactly.
  for (const auto [size, most] : {std::pair{100, 64}, {2 << 20, 4}}) {
    VideoPlayout playout;
    int taken = 0;
    while (playout.push_frame({.is_key = true, .annex_b = std::string(size, 'x')}, clock->tag(START), START)) ++taken;
    CHECK(taken == most);
    // The push that finds no room also empties the queue, so nothing is left to become ready.
    CHECK_FALSE(playout.ready_at(START, 0ms));
  }
}

TEST_CASE("stream mix: starts with three blocks, adds them at the stream's volume, and drops what can't be played") {
  const auto clock = std::make_shared<PresentationClock>();
  const auto volume = std::make_shared<std::atomic<uint16_t>>(100);
  StreamMix mix;
  std::optional input = mix.add_input(volume);
  const auto push = [&](std::initializer_list<float> levels) {
    // The level fills only the first sample of its block, which is the one that heard() reads
    // back.
    for (const float level : levels) input->push({{level}, clock->tag(START)});
  };
  const auto heard = [&](std::optional<Block> voices = {}, bool play = true, bool stalled = false) {
    mix.mix_into(voices, play, stalled, START);
    return voices ? std::optional(voices->front()) : std::nullopt;
  };

  push({0.25f, 0.25f});
  CHECK_FALSE(heard());
  push({0.5f, NAN});
  // NAN was dropped on the way in, and the other three blocks are enough to start.
  CHECK(heard() == 0.25f);
  CHECK(clock->tag(START).adjusted_instant(START) == START + 40ms);
  *volume = 300;
  // A volume of 300 counts as 200: 0.25 * 2 + 0.125 = 0.625. The next sum, 0.5 * 2 + 0.5, is cut
  // to 1.
  CHECK(heard(Block{0.125f}) == 0.625f);
  CHECK(heard(Block{0.5f}) == 1.f);
  CHECK(heard() == 0.f);

  *volume = 1;
  push({200, -200, 0.5f});
  // Samples are cut to 1 before the volume is applied; otherwise 200 at one per cent would come
  // out as 2.
  CHECK(heard() == 0.01f);
  CHECK(heard() == -0.01f);
  CHECK(heard() == 0.005f);

  *volume = 100;
  push({1, 0.5f, 1, 1, 1, 1, 1, 1, 1});
  // Nine blocks are one too many, so the oldest gave way and the second is heard first.
  CHECK(heard() == 0.5f);
  // Doctest runs the whole case anew for each subcase, so each finds seven blocks waiting and must
  // leave none to be heard.
  SUBCASE("deaf") {
    heard({}, false);
  }
  SUBCASE("stalled") {
    heard({}, true, true);
  }
  SUBCASE("at volume 0") {
    *volume = 0;
  }
  SUBCASE("stale") {
    clock->start_over();
  }
  SUBCASE("no longer watched") {
    input.reset();
  }
  CHECK_FALSE(heard());
}

}
}
