/*
 * Keeps recently sent packets and answers NACKs from them. remember appends to the history,
 * queue_nacks puts the numbers that can still be resent in a queue, and next_retransmission takes
 * them out one at a time. Each of the three prunes by age first, so a number may be queued and its
 * packet gone before its turn.
 */
#include "voice/video/rtp/retransmission.h"

#include <algorithm>

namespace voice::video {
namespace {

using namespace std::chrono_literals;

constexpr size_t MOST_PACKETS = 2048, MOST_BYTES = 2 << 20, MOST_PENDING = 128;
constexpr int MOST_RESENDS = 2;
constexpr auto KEPT_FOR = 1s;
constexpr auto ON_ITS_WAY_FOR = 50ms;  // several receivers miss the same packet

size_t weight(const Packet& packet) {
  // The fixed part makes packets with little or no payload count towards the byte limit too.
  return packet.payload.size() + 80;
}

}

void RetransmissionHistory::remember(Packet packet, Time now) {
  prune(now);
  // The weight must be taken before the packet is moved away.
  bytes_ += weight(packet);
  sent_.push_back({.packet = std::move(packet), .sent_at = now});
  while (sent_.size() > MOST_PACKETS || bytes_ > MOST_BYTES) forget_oldest();
}

void RetransmissionHistory::prune(Time now) {
  while (!sent_.empty() && now - sent_.front().sent_at >= KEPT_FOR) forget_oldest();
  if (sent_.empty()) pending_.clear();
}

bool RetransmissionHistory::queue_nacks(std::span<const uint16_t> sequences, Time now) {
  prune(now);
  bool has_all = true;
  for (const uint16_t sequence : sequences) {
    const Sent* sent = resendable(sequence);
    has_all &= sent != nullptr;
    // A packet resent within the last 50 ms is skipped but does not count as gone.
    if (!sent || (sent->resends > 0 && now - sent->resent_at < ON_ITS_WAY_FOR)) continue;
    if (pending_.size() < MOST_PENDING && !std::ranges::count(pending_, sequence)) pending_.push_back(sequence);
  }
  return has_all;
}

std::optional<Packet> RetransmissionHistory::next_retransmission(Time now) {
  prune(now);
  while (!pending_.empty()) {
    Sent* sent = resendable(pending_.front());
    pending_.pop_front();
    // Forgotten since it was queued, or already resent twice.
    if (!sent) continue;
    ++sent->resends;
    sent->resent_at = now;
    return sent->packet;
  }
  return {};
}

RetransmissionHistory::Sent* RetransmissionHistory::resendable(uint16_t sequence) {
  if (sent_.empty()) return nullptr;
  // The offset is the index because the history has no gaps. With 65534 in front, sequence 1 is at
  // index 3, while the older 65533 gives 65535, beyond the at most 2048 entries.
  const uint16_t index = sequence - sent_.front().packet.sequence;
  return index < sent_.size() && sent_[index].resends < MOST_RESENDS ? &sent_[index] : nullptr;
}

void RetransmissionHistory::forget_oldest() {
  bytes_ -= weight(sent_.front().packet);
  sent_.pop_front();
}

}
