/*
 * Keeps a window of places that starts at the next sequence number to hand out, each place a
 * packet or a hole. insert fills places and notes when a hole appeared, take_nacks picks the holes
 * worth asking for, and next_in_order hands out the front or gives up on it once the hold has
 * passed. Holes given up are remembered for a second, so that a packet which comes too late can
 * still lengthen the hold.
 */
#include "voice/video/rtp/reorder.h"

#include <algorithm>
#include <utility>

namespace voice::video {
namespace {

using namespace std::chrono_literals;

constexpr int WINDOW = 2048;
constexpr size_t MOST_BYTES = 2'621'440, MOST_PAYLOAD = 4096;
constexpr auto HOLD_MARGIN = 40ms, LONGEST_HOLD = 400ms;

}

bool ReorderBuffer::insert(Packet packet, Time now) {
  while (!given_up_.empty() && now - given_up_.front().noticed_at >= 1s) given_up_.pop_front();
  if (!next_) next_ = packet.sequence;
  // The signed 16-bit difference works across the wrap: with 65534 next, sequence 1 is 3 ahead.
  int ahead = int16_t(packet.sequence - *next_);

  // One replayed packet can throw the window far ahead. Two in a row from far behind are the real stream.
  const bool is_far_behind = ahead <= -WINDOW;
  // The exchange stores this packet's verdict for the next call and yields the previous one.
  const bool is_left_behind = std::exchange(last_was_far_behind_, is_far_behind) && is_far_behind;
  if (ahead < 0 && !is_left_behind) {
    note_late(packet.sequence, now);
    return false;
  }
  if (ahead >= 0 && size_t(ahead) < window_.size()) {
    const Hole* hole = std::get_if<Hole>(&window_[ahead]);
    // An expired hole stays closed even if next_in_order has not skipped it yet.
    if (!hole || now - hole->noticed_at >= hold_) return false;  // twice, or too late
  }
  if (packet.payload.size() > MOST_PAYLOAD) {
    // The oversized packet itself is dropped, and the order goes on behind it.
    restart_at(packet.sequence + 1);
    return true;
  }

  const bool starts_anew = is_left_behind || ahead >= WINDOW || bytes_ + packet.payload.size() > MOST_BYTES;
  if (starts_anew) {
    restart_at(packet.sequence);
    ahead = 0;
  }
  // The packet's own place is first made as a hole too, then overwritten, so the window ends with
  // a packet.
  while (window_.size() <= size_t(ahead))
    window_.push_back(Hole{.sequence = uint16_t(*next_ + window_.size()), .noticed_at = now});
  adapt_hold(std::get<Hole>(window_[ahead]), now);
  bytes_ += packet.payload.size();
  window_[ahead] = std::move(packet);
  return starts_anew;
}

std::optional<ReorderBuffer::Ordered> ReorderBuffer::next_in_order(Time now) {
  if (window_.empty()) return {};
  const Hole* hole = std::get_if<Hole>(&window_.front());
  if (hole && now - hole->noticed_at < hold_) return {};

  const bool follows_loss = hole != nullptr;
  // Neighbouring holes were noticed together, so the age of the first speaks for the whole run.
  // The loop ends because the last place is a packet.
  for (; (hole = std::get_if<Hole>(&window_.front())); window_.pop_front()) {
    if (given_up_.size() == WINDOW) given_up_.pop_front();
    given_up_.push_back(*hole);
  }
  Ordered ordered{std::get<Packet>(std::move(window_.front())), follows_loss};
  window_.pop_front();
  bytes_ -= ordered.packet.payload.size();
  next_ = ordered.packet.sequence + 1;
  return ordered;
}

std::vector<uint16_t> ReorderBuffer::take_nacks(Time now) {
  constexpr size_t MOST_AT_ONCE = 64;
  constexpr int MOST_REQUESTS = 3;
  constexpr auto MAY_BE_REORDERED = 10ms, BETWEEN_REQUESTS = 40ms, BETWEEN_MESSAGES = 20ms;
  std::vector<uint16_t> sequences;
  if (now < next_nack_at_) return sequences;
  for (auto& place : window_) {
    Hole* hole = std::get_if<Hole>(&place);
    if (!hole || now - hole->noticed_at < MAY_BE_REORDERED || now - hole->noticed_at >= hold_) continue;
    if (hole->requests == MOST_REQUESTS || (hole->requests > 0 && now - hole->asked_at < BETWEEN_REQUESTS)) continue;
    ++hole->requests;
    hole->asked_at = now;
    sequences.push_back(hole->sequence);
    if (sequences.size() == MOST_AT_ONCE) break;
  }
  // An empty result does not start the pause.
  if (!sequences.empty()) next_nack_at_ = now + BETWEEN_MESSAGES;
  return sequences;
}

void ReorderBuffer::note_late(uint16_t sequence, Time now) {
  const auto hole = std::ranges::find(given_up_, sequence, &Hole::sequence);
  if (hole == given_up_.end()) return;
  adapt_hold(*hole, now);
  given_up_.erase(hole);
}

void ReorderBuffer::adapt_hold(const Hole& filled, Time now) {
  // The lower bound is the current hold, so it can only grow. A hole filled 200 ms after it was
  // noticed gives 240 ms. Without a request the delay says nothing about retransmissions.
  if (filled.requests > 0)
    hold_ = std::clamp<Time::duration>(now - filled.noticed_at + HOLD_MARGIN, hold_, LONGEST_HOLD);
}

// The hold is left as it is, so what was learned about slow retransmissions outlives a restart.
void ReorderBuffer::restart_at(uint16_t sequence) {
  next_ = sequence;
  window_.clear();
  given_up_.clear();
  bytes_ = 0;
  last_was_far_behind_ = false;
  next_nack_at_ = {};
}

}
