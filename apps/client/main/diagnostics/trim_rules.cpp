/*
 * Judges samples of memory use and answers whether a trim is worth its cost. Each rule carries its
 * own memory from look to look, so it needs a steady series of samples in order of time. A rule
 * that says yes notes the trim at once and counts on the caller to make it.
 */
#include "main/diagnostics/trim_rules.h"

#include <algorithm>
#include <utility>

namespace diagnostics {

std::optional<int64_t> OutsideReadRule::look(const Sample& sample) {
  constexpr int64_t RISE = 4, WORTH_A_TRIM = 40, PAUSE = 30;
  if (sample.is_in_call) return {};
  const Sample previous = std::exchange(previous_, sample);
  if (sample.resident >= previous.resident + RISE) {
    // Keeps the sample from before the first step of a rise, however many steps follow.
    if (!before_rise_) before_rise_ = previous;
    return {};
  }
  const auto before = std::exchange(before_rise_, {});
  if (!before) return {};
  // The first look without a step of 4 MB ends the rise. From 500 to 561 MB with 25 MB of new
  // heap, 36 MB are from outside, too little for a trim. A heap that shrank counts as unchanged.
  const int64_t outside =
      sample.resident - before->resident - std::max<int64_t>(0, sample.without_files - before->without_files);
  if (outside < WORTH_A_TRIM || (trimmed_at_ && sample.now < *trimmed_at_ + PAUSE)) return {};
  trimmed_at_ = sample.now;
  return outside;
}

bool RestRule::look(const Sample& sample) {
  constexpr int64_t SHORT_REST = 60, LONG_REST = 600;
  // Input after the last trim brings back the short wait: with input at 0 and 900, trims come at
  // 60, 660 and 960.
  const bool has_trimmed = trimmed_at_ > sample.last_input;
  if (sample.now < (has_trimmed ? trimmed_at_ + LONG_REST : sample.last_input + SHORT_REST)) return false;
  if (sample.plays_video) return false;  // it would miss a picture or two
  trimmed_at_ = sample.now;
  return true;
}

bool LastTrim::is_outgrown(const Sample& sample, int64_t pause) {
  constexpr int64_t GROWTH = 64;
  // Taken at a later look, since the sample that led to the trim still shows the memory from
  // before it.
  if (!baseline) baseline = sample.resident;
  return sample.now >= at + pause && sample.resident >= *baseline + GROWTH;
}

bool CallRule::look(const Sample& sample) {
  constexpr int64_t DELAY = 60, PAUSE = 60;
  // Leaving a call forgets everything, so the next call gets its own delay and first trim.
  if (!sample.is_in_call) *this = {};
  if (!sample.is_in_call || sample.is_picking || sample.plays_video) return false;
  if (!noticed_at_) noticed_at_ = sample.now;
  if (sample.now < *noticed_at_ + DELAY || (last_ && !last_->is_outgrown(sample, PAUSE))) return false;
  last_ = LastTrim{.at = sample.now};
  return true;
}

bool IdleRule::look(const Sample& sample) {
  constexpr int64_t WAIT_IN_FRONT = 300, WAIT_BEHIND = 60, PAUSE = 300;
  // After a return the wait alone decides again, without any growth.
  if (last_ && sample.last_input > last_->at) last_.reset();
  if (sample.is_in_call || sample.is_picking || sample.plays_video) return false;
  if (sample.now < sample.last_input + (sample.is_in_front ? WAIT_IN_FRONT : WAIT_BEHIND)) return false;
  if (last_ && !last_->is_outgrown(sample, PAUSE)) return false;
  last_ = LastTrim{.at = sample.now};
  return true;
}

bool GrowthRule::look(const Sample& sample) {
  constexpr int64_t FIRST = 13, QUIET = 10, SETTLING = 40, PAUSE = 60, GROWTH = 80;
  if (sample.now < FIRST) return false;
  // Updated before the return for calls, so the comparison is with the last look even after a
  // call.
  const bool is_growing = sample.resident > std::exchange(previous_, sample.resident);
  const bool is_idle = sample.now >= sample.last_input + QUIET && !sample.is_picking;
  if (sample.is_in_call) return false;
  if (trimmed_at_) {
    const int64_t since_trim = sample.now - *trimmed_at_;
    if (since_trim < SETTLING) {
      if (is_idle) peak_ = std::max(peak_, sample.resident);
      return false;
    }
    // The highest idle value of the 40 s after a trim becomes the baseline. Without an idle look
    // in that time the old one stays.
    if (peak_) baseline_ = std::exchange(peak_, 0);
    // From 60 MB the limit is 140, from 200 MB it is 300; the two terms meet at 160.
    const bool is_large = sample.resident > std::max(baseline_ * 3 / 2, baseline_ + GROWTH);
    if (!is_large || !is_idle || is_growing || since_trim < PAUSE) return false;
  }
  note_trim(sample.now);
  return true;
}

void GrowthRule::note_trim(int64_t now) {
  trimmed_at_ = now;
  peak_ = 0;
}

}
