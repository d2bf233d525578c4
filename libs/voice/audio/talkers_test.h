/*
 * Gives tests and benchmarks synthetic speech and simulated callers. Desk joins a worker to fake
 * devices and steps both on a made clock, Talker adds a voice track on one end of a line, and
 * Talkers connects two of them. The objects hold references and callbacks to each other, so they
 * must stay where they were built, and the order of their members matters.
 */
#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include <doctest/doctest.h>

#include "voice/audio/voice_track.h"
#include "voice/audio/worker.h"
#include "voice/testing/fake_devices.h"
#include "voice/testing/line_pair.h"

// What the tests and benchmarks of sound share.
namespace voice::testing {

using namespace std::chrono_literals;

inline std::string output_of(const std::string& command) {
  FILE* pipe = popen(command.c_str(), "r");
  std::string output;
  char piece[4096];
  while (const size_t size = std::fread(piece, 1, sizeof piece, pipe)) output.append(piece, size);
  // pclose waits for the command and gives its status, so a program that is not installed fails
  // the test here.
  REQUIRE_MESSAGE(pclose(pipe) == 0, command);
  return output;
}

// Some seconds of a synthetic voice, with its pauses, over and over.
inline float speech(double seconds) {
  // Made at the first call and kept, since running the programs for each sample would take
  // forever.
  static const std::vector<float> samples = [] {
    const std::string bytes = output_of(
        "espeak-ng --stdout 'Are you all there? Good. We meet at the north gate, and nobody goes in alone.' | "
        "ffmpeg -v error -i - -ar 48000 -f f32le -");
    std::vector<float> samples(bytes.size() / sizeof(float));
    std::memcpy(samples.data(), bytes.data(), bytes.size());
    return samples;
  }();
  // Rounded, as a sample's time multiplied back can fall just below its number and would then give
  // the one before.
  return seconds < 0 ? 0 : samples[size_t(std::lround(seconds * SAMPLE_RATE)) % samples.size()];
}

inline Block block_of(const Signal& signal, size_t number = 0) {
  Block block;
  // Successive numbers join without a gap: block 3 starts at 3 * 960 / 48000 = 0.06 s.
  for (size_t i = 0; i < BLOCK_SAMPLES; ++i) block[i] = signal(double(number * BLOCK_SAMPLES + i) / SAMPLE_RATE);
  return block;
}

// A worker and its devices on a made clock.
struct Desk {
  explicit Desk(audio::Use use = audio::Use::Call)
      : worker(std::make_shared<audio::Worker>(controls, devices, use, [this](std::string why) { gave_up = why; })) {}

  void run(std::chrono::milliseconds time) {
    for (const Time end = now + time; now < end; now += 5ms) {
      devices.advance(5ms);
      // The bell is asked first, so it is answered at each step even when a pass is due anyway. A
      // pass that names no next time leaves the worker to the bell, in effect.
      if (worker->shared.worker_bell.answer() || now >= next_pass) next_pass = now + worker->pass(now).value_or(24h);
    }
  }

  // The worker is built from the controls and devices, so these must be declared before it.
  Controls controls;
  FakeDevices devices{FakeDevices::Clock::Made};
  std::shared_ptr<audio::Worker> worker;
  std::optional<std::string> gave_up;
  // The first step makes a pass at once.
  Time now{1h}, next_pass = now;
};

struct Talker : Desk {
  explicit Talker(LinePair::End& line)
      : line(line),
        track(*worker, [this] { return settings; }, line.user, [this](auto&&... all) { add_streams(all...); }) {
    line.add(track);
  }

  LinePair::End& line;
  CallSettings settings;
  VoiceTrack::AddStreams add_streams = [](auto&&...) {};
  VoiceTrack track;
  audio::Health& health = worker->shared.health;
};

struct Talkers {
  Talkers() { pair.set_flow(Flow::Flowing); }

  void run(std::chrono::milliseconds time) {
    // Both desks move by one TICK in each call, so their clocks stay together.
    pair.run(time, [this] { ann.run(TICK), bob.run(TICK); });
  }

  // Declared first, as both talkers are built on its ends.
  LinePair pair;
  Talker ann{pair.a}, bob{pair.b};
};

}
