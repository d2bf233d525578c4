#include "voice/audio/device_callbacks.h"
#include "voice/audio/talkers_test.h"

using namespace voice;
using namespace voice::audio;
using namespace voice::testing;

namespace {

// The last block of 300 ms, in which each channel hears the signal at its own gain.
Block captured(uint32_t rate, const std::vector<float>& gains, const Signal& signal) {
  Shared shared{.active = true};
  Capture capture(shared, {.rate = rate, .channels = uint32_t(gains.size())});
  std::vector<float> samples;
  for (uint32_t frame = 0; frame < (rate * 3 + 9) / 10; ++frame)
    for (const float gain : gains) samples.push_back(gain * signal(double(frame) / rate));
  capture.hear(samples);

  REQUIRE(capture.blocks.size() == 15);
  while (capture.blocks.size() > 1) capture.blocks.pop();
  return *capture.blocks.pop();
}

Block flat(float value) {
  return block_of([=](double) { return value; });
}

struct Loudspeaker {
  float play_block() {
    Block block;
    playback.fill(block);
    return block.back();
  }

  Shared shared{.active = true};
  Playback playback{shared, {}};
};

}

TEST_CASE("a microphone of any rate gives the same pitch and strength, and no aliases") {
  for (const uint32_t rate : {8000, 16000, 44056, 44100, 48000, 96000, 192000}) {
    CAPTURE(rate);
    CHECK(strength_of(1000, captured(rate, {1}, tone(1000))) == doctest::Approx(0.3).epsilon(0.001));
  }
  CHECK(level_db(captured(96000, {1}, tone(30000, 1))) < -60);
  CHECK(strength_of(13000, captured(16000, {1}, tone(3000, 1))) < 0.001);
}

TEST_CASE("dead and inverted channels of a microphone don't weaken the voice") {
  for (const std::vector<float>& gains :
       {std::vector<float>{1, 1}, {0, 1}, {1, 0.01f}, {1, -1}, {1, -1.5f}, {0, 0, 0, 1, 0, 1, 0, 0}})
    CHECK(strength_of(1000, captured(48000, gains, tone(1000))) == doctest::Approx(0.3).epsilon(0.001));
}

TEST_CASE("what a microphone gives beyond full scale is cut, and what is no number is silence") {
  CHECK(captured(48000, {1}, [](double) { return 1.5f; }) == flat(1));
  CHECK(captured(44100, {1, 1}, [](double) { return NAN; }) == flat(0));
}

TEST_CASE("muting drops half a block, and a full ring asks for a fresh start") {
  Shared shared{.active = true};
  Capture capture(shared, {});
  capture.hear(std::vector<float>(500, 0.1f));
  ++shared.microphone_epoch;
  capture.hear(flat(0.2f));
  CHECK(capture.blocks.pop() == flat(0.2f));

  capture.hear(std::vector<float>(20 * BLOCK_SAMPLES));
  CHECK(shared.resync);
  CHECK(take_summary(shared.health) == "microphone overruns 1");
}

TEST_CASE("the speaker waits a block before it starts, and counts a short pause as a gap") {
  Loudspeaker speaker;
  for (const uint32_t gaps : {0, 1}) {
    speaker.playback.blocks.push(flat(0.5f));
    CHECK(speaker.play_block() == 0);
    CHECK(speaker.play_block() == 0.5f);
    CHECK(speaker.shared.health.playback_gaps == gaps);
    CHECK(speaker.play_block() == 0);
  }
}

TEST_CASE("a speaker's backlog is cut: silence early, sound only when it is long") {
  for (const auto& [value, left] : {std::pair{0.001f, 3u}, {0.5f, 11u}}) {
    Loudspeaker speaker;
    for (int i = 0; i < 14; ++i) speaker.playback.blocks.push(flat(value));
    speaker.play_block();
    CHECK(speaker.playback.blocks.size() == left);
    CHECK(speaker.shared.health.playback_frames_trimmed == 13 - left);
  }
}

TEST_CASE("the echo canceller is told all that was played, the user's own voice too") {
  Loudspeaker speaker;
  for (int i = 0; i < 2; ++i) speaker.playback.blocks.push(flat(0.25f));
  speaker.playback.monitor.push(flat(0.5f));

  CHECK(speaker.play_block() == 0.75f);
  CHECK(speaker.playback.played.pop() == flat(0.75f));
}
