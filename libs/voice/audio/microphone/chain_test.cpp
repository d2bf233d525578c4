/*
 * Feeds synthetic speech, noise and constant levels through the microphone stages and checks
 * levels in dB, or exact samples where nothing may change. lowering_db() compares the sound before
 * and after the whole chain. The gain and gate tests drive one object through several steps, so
 * their checks depend on the order.
 */
#include <random>

#include "voice/audio/microphone/chain.h"
#include "voice/audio/microphone/voice_gate.h"
#include "voice/audio/talkers_test.h"

using namespace voice;
using namespace voice::audio;
using namespace voice::testing;

namespace {

// Each sample has the same value, such as 0.1 for -20 dB.
Block at_level(float db) {
  return block_of([=](double) { return std::pow(10.f, db / 20); });
}

// By how many dB the chain lowers the last 4 of 10 seconds.
float lowering_db(const AudioSettings& settings, const Signal& heard, const Signal& played = [](double) { return 0; }) {
  MicProcessor processor;
  std::vector<float> before, after;
  // 500 blocks of 20 ms; the first 300 only give the stages 6 seconds to settle.
  for (size_t number = 0; number < 500; ++number) {
    processor.process_render(block_of(played, number), settings);
    Block block = block_of(heard, number);
    if (number >= 300) before.insert(before.end(), block.begin(), block.end());
    processor.process_capture(block, settings);
    if (number >= 300) after.insert(after.end(), block.begin(), block.end());
  }
  return level_db(before) - level_db(after);
}

// `dullness` 0 is white; near 1 it rumbles like a fan.
Signal noise(float dullness) {
  return [=, dice = std::minstd_rand(1), last = 0.f](double) mutable {
    return last = dullness * last + std::uniform_real_distribution(-0.01f, 0.01f)(dice);
  };
}

}

TEST_CASE("the speaker's echo is taken out at any usual delay, and the user's own speech is left") {
  const AudioSettings settings{.echo_cancellation = true};
  for (const double delay : {0.02, 0.06, 0.1}) {
    CAPTURE(delay);
    CHECK(lowering_db(settings, [=](double time) { return 0.4f * speech(time - delay); }, speech) > 20);
  }
  CHECK(std::abs(lowering_db(settings, speech)) < 2);
}

TEST_CASE("noise suppression takes out a fan and hiss, and leaves speech") {
  const AudioSettings settings{.voice_isolation = true};
  CHECK(lowering_db(settings, noise(0.97f)) > 20);
  CHECK(lowering_db(settings, noise(0)) > 10);
  CHECK(std::abs(lowering_db(settings, speech)) < 3);
}

TEST_CASE("with every switch off the sound is untouched, also after they were on") {
  MicProcessor processor;
  Block block = block_of(speech, 10);
  processor.process_capture(block,
                            {.voice_isolation = true, .echo_cancellation = true, .automatic_gain_control = true});

  block = block_of(speech, 11);
  // Empty settings make follow() discard all three stages, so no held-back sound may come out
  // either.
  CHECK(processor.process_capture(block, {}) == 0);
  CHECK(block == block_of(speech, 11));
}

TEST_CASE("automatic gain lifts quiet speech to -20 dB, not room noise, and no peak clips") {
  AutoGain gain;
  const auto hold = [&](float db, int blocks) {
    float gain_db = 0;
    for (Block block; blocks-- > 0;) gain_db = gain.process(block = at_level(db));
    return gain_db;
  };
  // The noise floor starts at -60 and climbs 0.1 dB a block to -58, so this level is never 10 dB
  // above it.
  CHECK(hold(-58, 100) == 0);
  // Speech at -40 wants 20 dB, and the gain at first rises 1 dB a block: 10 blocks, 10 dB.
  CHECK(hold(-40, 10) == doctest::Approx(10).epsilon(0.001));
  // The floor climbs to the steady level meanwhile, which then no longer counts as speech, but the
  // gain stays where it was.
  CHECK(hold(-40, 200) == doctest::Approx(20).epsilon(0.001));

  Block bang = at_level(-1);
  gain.process(bang);
  CHECK(std::ranges::max(bang) <= 0.8911f);
}

TEST_CASE("the gate opens with the block before, hangs over for 180 ms at a lower threshold, and fades") {
  VoiceGate gate;
  Block block;
  const auto passes = [&](float db) { return gate.pass(block = at_level(db), TransmitMode::VoiceActivity, -55); };

  CHECK_FALSE(passes(-57));
  CHECK(passes(-50));
  CHECK(block == at_level(-50));
  const Block pre_roll = gate.take_pre_roll().value();
  CHECK(pre_roll.front() < pre_roll.back() / 100);
  CHECK(pre_roll.back() == at_level(-57).back());

  // -57 is under the threshold of -55 but above the -58 that holds during the hangover, so the
  // hangover stays full.
  for (int i = 0; i < 20; ++i) CHECK(passes(-57));
  // The hangover falls from 10 to 1 in these nine blocks; the tenth quiet block brings it to 0 and
  // fades out.
  for (int i = 0; i < 9; ++i) CHECK((passes(-70) && block == at_level(-70)));
  CHECK(passes(-70));
  CHECK((block.front() > 0 && block.back() == 0));
  CHECK_FALSE(passes(-70));
}
