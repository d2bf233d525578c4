/*
 * Turns the arrivals of one RTP source into the figures of a receiver report. record_packet keeps
 * running counts and a smoothed jitter, record_sender_report notes the latest sender report, and
 * take_report compares the counts with those at its previous call, so each call closes an
 * interval.
 */
#include "voice/video/rtp/reception.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace voice::video {

void Reception::record_packet(uint16_t sequence, uint32_t timestamp, Time now) {
  constexpr uint16_t MOST_DROPOUT = 3000, MOST_MISORDER = 100;
  // Taken modulo 65536: after 65535, sequence 2 is 3 ahead and highest_ becomes 65538, which keeps
  // the wrap.
  const uint16_t ahead = sequence - highest_;
  const bool has_jumped = ahead >= MOST_DROPOUT && ahead <= 65536 - MOST_MISORDER;
  if (received_ == 0 || (has_jumped && sequence == confirms_jump_)) {
    *this = {};
    first_ = highest_ = sequence;
  } else if (has_jumped) {
    confirms_jump_ = sequence + 1;
    return;
  } else if (ahead < MOST_DROPOUT) {
    highest_ += ahead;
  }
  // Late packets and duplicates count too, so the loss can come out negative.
  ++received_;

  using VideoTicks = std::chrono::duration<int64_t, std::ratio<1, 90'000>>;
  // The clocks share no origin, so only differences between transits mean anything; unsigned
  // arithmetic lets both wrap.
  const uint32_t transit = duration_cast<VideoTicks>(now.time_since_epoch()).count() - timestamp;
  if (transit_) jitter_ += (std::abs(double(int32_t(transit - *transit_))) - jitter_) / 16;
  transit_ = transit;
}

void Reception::record_sender_report(const SenderReport& report, Time now) {
  // The middle 32 bits of the NTP time, in units of 1/65536 second like the delay below.
  sender_report_ = report.ntp >> 16;
  sender_report_at_ = now;
}

std::optional<ReportBlock> Reception::take_report(uint32_t ssrc, Time now) {
  if (received_ == 0) return {};
  const int64_t expected = highest_ - first_ + 1;
  const int64_t newly_expected = expected - std::exchange(expected_at_report_, expected);
  // A positive loss implies a positive newly_expected, so the division below never meets a zero.
  const int64_t newly_lost = newly_expected - (received_ - std::exchange(received_at_report_, received_));
  const std::chrono::duration<double, std::ratio<1, 65536>> delay = now - sender_report_at_.value_or(now);
  return ReportBlock{.ssrc = ssrc,
                     .fraction_lost =
                         uint8_t(newly_lost > 0 ? std::min<int64_t>(255, newly_lost * 256 / newly_expected) : 0),
                     .lost = int32_t(std::clamp<int64_t>(expected - received_, -0x800000, 0x7FFFFF)),
                     .highest_sequence = uint32_t(highest_),
                     .jitter = uint32_t(jitter_),
                     .last_sender_report = sender_report_,
                     .delay_since_sender_report = uint32_t(std::clamp<double>(delay.count(), 0, UINT32_MAX))};
}

}
