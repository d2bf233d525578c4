/*
 * Gathers what other programs play on a thread of its own and keeps the newest 100 ms for the
 * stream to take in blocks. gather() asks SoundTargets for a mixed chunk every 10 ms and pushes
 * it, while take() and clear() serve the stream's side under the same mutex. While nobody listens,
 * the thread goes on at a slower pace and pushes nothing. An error from SoundTargets ends the
 * thread, and take() then runs dry.
 */
#include "voice/stream/sound_capture.h"

#include <cassert>
#include <system_error>

#include <pthread.h>

#include "base/log.h"
#include "voice/stream/sound_targets.h"

namespace voice {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr const char* LOG = "voice::screen::capture::audio";
constexpr size_t MOST_SAMPLES = 9600;
constexpr std::chrono::milliseconds CHUNK = 10ms, REST = 100ms, LONGEST_CATCH_UP = 100ms, WATCH_PERIOD = 250ms,
                                    WATCH_PERIOD_AT_REST = 1s;
constexpr size_t SAMPLES_IN_MS = 96;  // in stereo

void log_no_sound(const std::string& why) {
  log::warn(LOG, "Go Live: sharing without system audio ({})", why);
}

}

std::unique_ptr<SoundCapture> SoundCapture::of_desktop() {
  return of(desktop_sound::system_desktop());
}

std::unique_ptr<SoundCapture> SoundCapture::of(std::unique_ptr<desktop_sound::Desktop> desktop) {
  auto capture = std::make_unique<SoundCapture>();
  try {
    // The thread holds a plain pointer, which stays good when the unique_ptr moves, and it owns
    // the desktop, which so lives until gather() has returned.
    capture->thread_ = std::jthread(
        [own = capture.get(), desktop = std::move(desktop)](std::stop_token stop) { own->gather(*desktop, stop); });
  } catch (const std::system_error&) {
    log_no_sound("System audio worker could not start");
  }
  return capture;
}

void SoundCapture::push(std::span<const float> stereo) {
  assert(stereo.size() % 2 == 0);
  const std::lock_guard lock(mutex_);
  std::ranges::transform(stereo, std::back_inserter(samples_), audio::clamped);
  // The limit and what is pushed are both even, so cutting the oldest keeps left and right in
  // their places.
  if (samples_.size() > MOST_SAMPLES) samples_.erase(samples_.begin(), samples_.end() - MOST_SAMPLES);
}

std::optional<StereoBlock> SoundCapture::take() {
  const std::lock_guard lock(mutex_);
  StereoBlock block;
  if (samples_.size() < block.size()) return std::nullopt;
  std::copy_n(samples_.begin(), block.size(), block.begin());
  samples_.erase(samples_.begin(), samples_.begin() + block.size());
  return block;
}

void SoundCapture::clear() {
  const std::lock_guard lock(mutex_);
  samples_.clear();
}

// Silence is pushed too, so that the stream's timestamps keep step with its pictures.
void SoundCapture::gather(desktop_sound::Desktop& desktop, std::stop_token stop) {
  pthread_setname_np(pthread_self(), "talverno-sounds");
  SoundTargets targets(desktop);
  if (const auto first = targets.watch(Clock::now()); !first)
    return log_no_sound("System audio could not start: " + first.error().text);

  for (Time last = Clock::now(), watched = last; !stop.stop_requested();) {
    // Read once a round, so that the due time and what is done then agree even if the flag changes
    // meanwhile.
    const bool rests = !is_heard_;
    const Time due = last + (rests ? REST : CHUNK);
    const bool has_changed = desktop.wait_for_change(due);
    const Time now = Clock::now();
    if (has_changed || now - watched >= (rests ? WATCH_PERIOD_AT_REST : WATCH_PERIOD)) {
      watched = now;
      if (const auto watching = targets.watch(now); !watching)
        return log::warn(LOG, "Go Live: system audio stopped ({})", watching.error().text);
    }

    if (rests) {
      targets.pass_over(now);
      last = now;
    } else if (now >= due) {
      std::array<float, CHUNK.count() * SAMPLES_IN_MS> chunk{};
      targets.mix_into(chunk, now);
      push(chunk);
      // Counting on from due makes up for a late wake: 30 ms late, three more chunks are due
      // already. Beyond 100 ms the count starts again from now, and the lost time is not made up.
      last = now - due > LONGEST_CATCH_UP ? now : due;
    }
  }
}

}
