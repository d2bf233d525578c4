/*
 * Puts one speaker's packets back in order and decides, at each next(), whether to wait, hand out
 * a packet or ask for concealment. push() sorts arrivals by their distance from the expected
 * number, and next() moves that number on. A long gap or running dry clears the whole state, so
 * the next packet starts a new warm-up.
 */
#include "voice/audio/jitter_buffer.h"

#include <algorithm>

#include "voice/audio/opus.h"

namespace voice::audio {
namespace {

constexpr uint16_t MOST_PACKETS = 32, BEHIND = 32768;
constexpr int WARM_UP_BLOCKS = 2, MOST_MISSES = 3;
constexpr size_t ENOUGH_TO_START = 8;
constexpr size_t LONGEST_QUEUE = 8 * BLOCK_SAMPLES;
constexpr int OVERFULL_PATIENCE = 25;

}

void JitterBuffer::push(uint16_t sequence, std::string packet, Health& health) {
  // Distances wrap at 65536: with 65535 expected, 1 is 2 ahead; with 10 expected, 8 is 65534 ahead
  // and so counts as late.
  if (packet.size() > MOST_PACKET_BYTES || (expected_ && distance_to(sequence) >= BEHIND)) return;
  if (!expected_ || distance_to(sequence) >= MOST_PACKETS) {
    if (!queue_.empty()) ++health.jitter_resets;
    *this = {};
    expected_ = sequence;
    blocks_to_wait_ = WARM_UP_BLOCKS;
  }
  const auto place = std::ranges::lower_bound(queue_, distance_to(sequence), {},
                                              [this](const Packet& queued) { return distance_to(queued.sequence); });
  if (place == queue_.end() || place->sequence != sequence) queue_.insert(place, {sequence, std::move(packet)});
}

std::optional<std::string> JitterBuffer::next(Health& health) {
  blocks_to_wait_ = queue_.size() < ENOUGH_TO_START ? blocks_to_wait_ : 0;
  if (blocks_to_wait_ > 0) {
    --blocks_to_wait_;
    return std::nullopt;
  }
  if (!expected_) return std::nullopt;

  // After three concealed packets in a row it jumps over the rest of the gap to whatever is
  // queued.
  if (!queue_.empty() && (queue_.front().sequence == *expected_ || misses_ == MOST_MISSES)) {
    std::string packet = take_first();
    misses_ = 0;
    has_fallen_silent_ = packet == SILENCE_PACKET;
    catch_up(health);
    return packet;
  }
  // A speaker who has fallen silent isn't missing: the next word has the next number, however soon it comes.
  if ((has_fallen_silent_ && queue_.empty()) || ++misses_ > MOST_MISSES) {
    *this = {};
    return std::nullopt;
  }
  // Moves past the lost packet, so that push() takes it for late if it still comes.
  ++*expected_;
  ++health.packets_concealed;
  return "";
}

std::string JitterBuffer::take_first() {
  Packet first = std::move(queue_.front());
  queue_.erase(queue_.begin());
  expected_ = uint16_t(first.sequence + 1);
  return std::move(first.opus);
}

// A queue that stays long only adds delay, so it drops a packet every half second.
void JitterBuffer::catch_up(Health& health) {
  size_t samples = 0;
  for (const Packet& packet : queue_) samples += packet_samples(packet.opus);
  overfull_ = samples > LONGEST_QUEUE ? overfull_ + 1 : 0;
  if (overfull_ < OVERFULL_PATIENCE) return;
  overfull_ = 0;
  // Dropping a packet beside a gap would lengthen the hole. An empty queue has returned above, as
  // its sum is 0.
  if (queue_.front().sequence != *expected_) return;
  take_first();
  ++health.late_packets_trimmed;
}

}
