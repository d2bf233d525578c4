/*
 * Plans when each picture and sound of a stream is to be presented. plan() goes on from a source's
 * last plan by the advance of its RTP timestamps, and starts again from the arrival when that
 * strays too far. Sender reports tie timestamps to the sender's clock: once the user's sound has a
 * recent one, video that has one too is moved towards it; without it, video drifts towards the
 * delay its jitter asks for. Sources of one user share a PresentationClock, which turns plans into
 * tags.
 */
#include "voice/stream/sync.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace voice::stream {
namespace {

using namespace std::chrono_literals;
using Duration = Time::duration;
using Seconds = std::chrono::duration<double>;

constexpr Duration MOST_EARLY = 500ms, MOST_LATE = 250ms;  // of a plan, against the arrival
constexpr Duration LONGEST_STEP = 100ms;
constexpr auto REPORTS_HOLD_FOR = 30s;

Duration between(uint32_t from, uint32_t to, Media media) {
  // The signed difference holds across a wrap of the timestamp: from 0xFFFFFFF0 to 0x10 is 32
  // ticks. An older timestamp gives a negative time.
  return Duration(1s) * int32_t(to - from) / (media == Media::Audio ? 48'000 : 90'000);
}

// Pictures run up to 6 % faster or slower to reach their place, which nobody sees.
Duration slack_in(Duration step) {
  return step * 6 / 100;
}

}

void JitterEstimator::update(uint32_t timestamp, Media media, Time arrival) {
  if (last_arrival_) {
    const Seconds expected = between(last_timestamp_, timestamp, media);
    const Seconds elapsed = std::max<Seconds>(arrival - *last_arrival_, 0s);
    // Packets of the same picture and late ones leave the last arrival alone, so a picture counts
    // from its first packet.
    if (expected <= 0s) return;
    if (expected <= 1s && elapsed <= 1s) {
      // A deviation counts at once and fades to 37 % in 10 s. One of 30 ms asks for a delay of 120
      // ms, and from 90 ms on it is 240. The target follows by at most 100 ms a second upwards and
      // 2 ms a second downwards.
      jitter_ms_ = std::max(1000 * abs(elapsed - expected).count(), jitter_ms_ * std::exp(-elapsed.count() / 10));
      const double wanted = std::min(2 * jitter_ms_ + 60, 240.0);
      target_delay_ms_ += std::clamp(wanted - target_delay_ms_, -2 * elapsed.count(), 100 * elapsed.count());
    }
  }
  last_timestamp_ = timestamp;
  last_arrival_ = arrival;
}

Duration JitterEstimator::target_delay() const {
  return round<Duration>(Seconds(target_delay_ms_ / 1000));
}

PresentationTag StreamSync::plan(const Source& source, uint32_t timestamp, Time arrival) {
  Entry& entry = entry_of(source);
  const Duration since_last = std::max<Duration>(arrival - entry.last_arrival.value_or(arrival), 0s);
  entry.last_arrival = arrival;
  if (!entry.last || entry.last->timestamp != timestamp)
    entry.last = {timestamp, source.media == Media::Audio ? plan_audio(entry, timestamp, arrival)
                                                          : plan_video(entry, timestamp, arrival, since_last)};
  return entry.clock->tag(entry.last->at);
}

void StreamSync::on_sender_report(const video::SenderReport& report, Time now) {
  const auto found = entries_.find(report.ssrc);
  if (found == entries_.end() || !found->second.last || report.ntp == 0) return;
  Entry& entry = found->second;
  const bool is_newer = !entry.report || int64_t(report.ntp - entry.report->sent.ntp) > 0;
  // Puts the report's timestamp on the planned time line: 4800 audio ticks after the last plan's
  // is 100 ms later.
  const Duration ahead = between(entry.last->timestamp, report.rtp, entry.source.media);
  if (is_newer && abs(ahead) <= 10s) entry.report = {report, now, entry.last->at + ahead};
}

void StreamSync::keep_only(const std::function<bool(const Source&)>& stays) {
  std::erase_if(entries_, [&](const auto& entry) { return !stays(entry.second.source); });
}

void StreamSync::observe_audio_arrival(uint32_t ssrc, uint32_t timestamp, Time arrival) {
  const auto found = entries_.find(ssrc);
  if (found == entries_.end() || found->second.source.media != Media::Audio) return;
  found->second.clock->note_audio(arrival);
  found->second.jitter.update(timestamp, Media::Audio, arrival);
}

Duration StreamSync::target_delay(uint32_t ssrc) const {
  const auto found = entries_.find(ssrc);
  return found != entries_.end() ? found->second.jitter.target_delay() : USUAL_DELAY;
}

PresentationTag StreamSync::note_produced(const Source& source, uint32_t timestamp, Time now) {
  Entry& entry = entry_of(source);
  entry.last = {timestamp, now};
  return entry.clock->tag(now);
}

void StreamSync::reset_audio_source(uint32_t ssrc) {
  const auto found = entries_.find(ssrc);
  if (found == entries_.end() || found->second.source.media != Media::Audio) return;
  // The clock stays, as the user's video may share it; jitter, plan and report begin anew.
  found->second = {.source = found->second.source, .clock = found->second.clock};
}

StreamSync::Entry& StreamSync::entry_of(const Source& source) {
  if (const auto found = entries_.find(source.ssrc); found != entries_.end()) {
    Entry& entry = found->second;
    if (entry.source.user == source.user && entry.source.media == source.media) return entry;
    entry.clock->start_over();
    entries_.erase(found);
  }
  const auto sibling =
      std::ranges::find(entries_, source.user, [](const auto& entry) { return entry.second.source.user; });
  auto clock = sibling != entries_.end() ? sibling->second.clock : std::make_shared<PresentationClock>();
  return entries_[source.ssrc] = {.source = source, .clock = std::move(clock)};
}

const StreamSync::Report* StreamSync::audio_anchor(UserId user, Time now) const {
  for (const auto& [ssrc, entry] : entries_)
    if (entry.source.user == user && entry.source.media == Media::Audio && entry.report &&
        now - entry.report->received_at <= REPORTS_HOLD_FOR)
      return &*entry.report;
  return nullptr;
}

Time StreamSync::plan_audio(const Entry& entry, uint32_t timestamp, Time arrival) {
  if (!entry.last) return arrival + USUAL_DELAY;
  const Time predicted = entry.last->at + between(entry.last->timestamp, timestamp, Media::Audio);
  const bool is_plausible =
      predicted >= entry.last->at && predicted >= arrival - MOST_LATE && predicted <= arrival + MOST_EARLY;
  return is_plausible ? predicted : arrival + USUAL_DELAY;
}

Time StreamSync::plan_video(Entry& entry, uint32_t timestamp, Time arrival, Duration since_last) const {
  entry.jitter.update(timestamp, Media::Video, arrival);
  const Duration step = std::min(since_last, LONGEST_STEP);
  const Time latest = arrival + MOST_EARLY;

  Time at = arrival + USUAL_DELAY;
  bool has_jumped = false;
  if (entry.last) {
    const Duration advance = between(entry.last->timestamp, timestamp, Media::Video);
    // When timestamps go back, or run over 100 ms ahead of the time that passed, that time takes
    // the place of their advance.
    has_jumped = advance < 0s || advance > since_last + 100ms;
    const Time predicted = entry.last->at + (has_jumped ? since_last : advance);
    const bool is_small_step = advance >= 0s && advance <= 500ms;
    // After a step of up to 500 ms, a plan too far ahead is cut to 500 ms after the arrival; after
    // a longer one it starts again from the usual delay.
    if (predicted >= arrival - MOST_LATE && (predicted <= latest || is_small_step)) at = std::min(predicted, latest);
  }

  if (const Report* anchor = audio_anchor(entry.source.user, arrival)) {
    entry.applied_delay = entry.jitter.target_delay();
    at += towards_sound(entry, *anchor, {timestamp, at}, arrival, step);
  } else {
    const Duration change =
        std::clamp(entry.jitter.target_delay() - entry.applied_delay, -slack_in(step), slack_in(step));
    // The next plan builds on this one, so small changes add up: at 50 ms a step, 3 ms at a time
    // until applied_delay has reached the target.
    entry.applied_delay += change;
    at += change;
  }

  if (entry.last && at < entry.last->at) {
    // Pictures must not go back behind the last plan, so this one follows it by 94 % of the step,
    // 47 ms for 50.
    at = entry.last->at + step - slack_in(step);
    has_jumped = true;
  }
  if (has_jumped) entry.lip_offset = {};
  return std::min(at, latest);
}

Duration StreamSync::towards_sound(Entry& entry, const Report& anchor, Planned frame, Time arrival, Duration step) {
  constexpr Duration UNNOTICED = 5ms;
  if (!entry.report || arrival - entry.report->received_at > REPORTS_HOLD_FOR) return {};
  // How long after the sound's report the frame lies on the sender's clock: ntp counts in units of
  // 2^-32 s, and the RTP time since the video's own report is added.
  const Seconds after_anchor = Seconds(int64_t(entry.report->sent.ntp - anchor.sent.ntp) / 0x1p32) +
                               between(entry.report->sent.rtp, frame.timestamp, Media::Video);
  const Seconds after_arrival = anchor.planned_at - arrival + after_anchor;
  if (after_arrival > 10s || after_arrival < -MOST_LATE) return {};

  const Duration apart = arrival + std::min(round<Duration>(after_arrival), MOST_EARLY) - frame.at;
  // Smoothed over about a quarter of a second, so that one odd value does not jerk the pictures: a
  // step of 50 ms takes in 18 % of the difference.
  entry.lip_offset += (apart - entry.lip_offset) * (1 - std::exp(-4 * Seconds(step).count()));
  const Duration offset = round<Duration>(entry.lip_offset);
  if (abs(offset) <= UNNOTICED || abs(apart) <= UNNOTICED || (offset < 0s) != (apart < 0s)) return {};
  // With a step of 50 ms and a picture 40 ms too early, a smoothed offset of 7 ms is cut to 3 ms.
  // Leaving out the last 5 ms keeps the picture from overshooting its place.
  const Duration limit = std::min(abs(apart) - UNNOTICED, slack_in(step));
  return std::clamp(offset, -limit, limit);
}

}
