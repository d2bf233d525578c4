#include "voice/video/rtp/transport_feedback.h"

#include <algorithm>
#include <utility>

#include "voice/transport/wire.h"
#include "voice/video/rtp/rtcp.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;

constexpr int64_t ONE_SECOND = 4000, REFERENCE_STEP = 256;  // in ticks
constexpr int MOST_WAITING = 2048;
constexpr size_t MOST_REPORTED = 256, SYMBOLS_IN_CHUNK = 7;
constexpr uint8_t TRANSPORT_WIDE = 15;
constexpr uint16_t TWO_BIT_VECTOR = 0xC000;

enum Status { MISSING, SMALL_DELTA, LARGE_DELTA };

Status append_delta(std::string& deltas, int16_t delta) {
  if (delta >= 0 && delta <= 255) {
    deltas += char(delta);
    return SMALL_DELTA;
  }
  append_u16(deltas, delta);
  return LARGE_DELTA;
}

}

void TransportFeedback::record_arrival(uint16_t sequence, Time now) {
  const Tick tick = tick_of(now);
  if (!base_ || tick - last_arrival_ > ONE_SECOND || int16_t(sequence - *base_) >= MOST_WAITING) {
    arrivals_.clear();
    base_ = sequence;
  }
  const int place = int16_t(sequence - *base_);
  if (place < 0) return;
  arrivals_.resize(std::max<size_t>(arrivals_.size(), place + 1));
  if (!arrivals_[place]) arrivals_[place] = last_arrival_ = tick;
}

std::optional<std::string> TransportFeedback::build_feedback(uint32_t own_ssrc, Time now) {
  const auto first_arrival = [&] { return std::ranges::find_if(arrivals_, [](auto at) { return at.has_value(); }); };
  auto first = first_arrival();
  for (; first != arrivals_.end() && **first < tick_of(now) - ONE_SECOND; first = first_arrival())
    forget(first - arrivals_.begin() + 1);
  if (first == arrivals_.end()) return {};

  const size_t count = std::min(arrivals_.size(), MOST_REPORTED);
  const Tick reference = **first / REFERENCE_STEP;
  std::string body, deltas;
  append_u32(body, 0);  // no media source
  append_u16(body, *base_);
  append_u16(body, count);
  append_u32(body, uint32_t(reference) << 8 | messages_);
  Tick previous = reference * REFERENCE_STEP;
  for (size_t begin = 0; begin < count; begin += SYMBOLS_IN_CHUNK) {
    uint16_t chunk = TWO_BIT_VECTOR;
    for (size_t at = begin; at < std::min(begin + SYMBOLS_IN_CHUNK, count); ++at) {
      if (!arrivals_[at]) continue;
      const Tick delta = *arrivals_[at] - std::exchange(previous, *arrivals_[at]);
      if (!std::in_range<int16_t>(delta)) return {};  // until that arrival has aged away
      chunk |= append_delta(deltas, delta) << (12 - 2 * (at - begin));
    }
    append_u16(body, chunk);
  }
  body += deltas;
  body.resize((body.size() + 3) / 4 * 4);
  forget(count);
  ++messages_;
  return rtcp_packet(TRANSPORT_FEEDBACK, TRANSPORT_WIDE, own_ssrc, body);
}

TransportFeedback::Tick TransportFeedback::tick_of(Time now) {
  if (!start_) start_ = now;
  return (now - *start_ + 125us) / 250us;
}

void TransportFeedback::forget(size_t count) {
  arrivals_.erase(arrivals_.begin(), arrivals_.begin() + count);
  *base_ += count;
}

}
