#pragma once

#include <algorithm>
#include <chrono>
#include <mutex>
#include <span>
#include <thread>
#include <vector>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/log.h"
#include "voice/audio/talkers_test.h"
#include "voice/testing/party.h"

// Tools for benchmarks of whole engines, on the real clock.
namespace voice::testing {

struct Prepared {
  Prepared() {
    log::set_max_level(log::Level::Error);
    speech(0);  // it is synthesised at its first use
  }
};

inline double milliseconds(Time::duration time) {
  return std::chrono::duration<double, std::milli>(time).count();
}

inline double percentile(std::vector<double> values, size_t percent) {
  std::ranges::sort(values);
  return values.at((values.size() - 1) * percent / 100);
}

inline void poll_for(Time::duration time, const auto& look) {
  for (const Time end = Time::clock::now() + time; Time::clock::now() < end; std::this_thread::sleep_for(1ms)) look();
}

inline double milliseconds_until(Time start, const auto& is_so) {
  for (; !is_so(); std::this_thread::sleep_for(1ms))
    if (Time::clock::now() > start + 20s) FAIL("it never came true");
  return milliseconds(Time::clock::now() - start);
}

// Unbroken sound, and when it began. For any thread.
class Tape {
 public:
  // A piece may be handed over late, never early: so the earliest beginning that any piece implies is the true one.
  void add(std::span<const float> piece, Time end = Time::clock::now()) {
    const std::lock_guard lock(mutex_);
    samples_.insert(samples_.end(), piece.begin(), piece.end());
    if (!piece.empty()) start_ = std::min(start_, end - Time::duration(1s) * std::ssize(samples_) / int(SAMPLE_RATE));
  }

  Signal recording(Signal signal) {
    return [this, signal](double seconds) {
      const float sample = signal(seconds);
      add({&sample, 1});
      return sample;
    };
  }

  // A fake speaker takes the 10 ms that are about to sound.
  void listen_to(FakeDevices& devices) {
    const std::vector<float> heard = devices.take_heard();
    add(heard, Time::clock::now() + 10ms);
  }

  // Returns by how many milliseconds the last second of this tape is behind the other, found by correlation.
  double delay_after(const Tape& said) const {
    constexpr int64_t LONGEST = SAMPLE_RATE * 6 / 10, STRIDE = 7;
    const auto [heard, heard_from] = copy();
    const auto [spoken, spoken_from] = said.copy();
    const int64_t offset = (heard_from - spoken_from) * int(SAMPLE_RATE) / 1s;
    std::vector<float> likeness(LONGEST);
    for (int64_t at = std::ssize(heard) - int(SAMPLE_RATE); at < std::ssize(heard); at += STRIDE)
      for (int64_t lag = std::max(0l, at + offset + 1 - std::ssize(spoken)); lag < std::min(LONGEST, at + offset);
           ++lag)
        likeness[lag] += heard[at] * spoken[at + offset - lag];
    return 1000. * double(std::ranges::max_element(likeness) - likeness.begin()) / SAMPLE_RATE;
  }

 private:
  std::pair<std::vector<float>, Time> copy() const {
    const std::lock_guard lock(mutex_);
    return {samples_, start_};
  }

  mutable std::mutex mutex_;
  std::vector<float> samples_;
  Time start_ = Time::max();
};

inline void join_all(auto&&... members) {
  (members.join(), ...);
  REQUIRE((members.events.connects() && ...));
}

}
