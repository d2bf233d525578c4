#include "voice/video/rtp/pacer.h"

#include <algorithm>
#include <iterator>

namespace voice::video {
namespace {

using namespace std::chrono_literals;
using Seconds = std::chrono::duration<double>;

constexpr double SEND_SHARE = 2.5, RESEND_SHARE = 0.2;
constexpr double RESEND_COST = 1200;
constexpr Seconds LONGEST_STEP = 100ms;

double cost(const Packet& packet) {
  return packet.payload.size() + 32;  // RTP header, tag and counter
}

double bytes_a_second(uint32_t bitrate) {
  return std::max(bitrate, 1u) / 8.0;
}

}

void SendPacer::queue_frame(std::vector<Packet> packets, Time now, uint32_t bitrate) {
  refill(now, bitrate);  // the time between two frames earns retransmissions too
  packets_.assign(std::move_iterator(packets.begin()), std::move_iterator(packets.end()));
  send_budget_ = std::min(send_budget_, BURST_BYTES);
  last_progress_ = next_wake_ = now;
}

bool SendPacer::allow_retransmission(Time now, uint32_t bitrate) {
  refill(now, bitrate);
  if (std::min(send_budget_, resend_budget_) < RESEND_COST) return false;
  send_budget_ -= RESEND_COST;
  resend_budget_ -= RESEND_COST;
  return true;
}

std::vector<Packet> SendPacer::take_due(Time now, uint32_t bitrate) {
  refill(now, bitrate);
  std::vector<Packet> due;
  for (; !packets_.empty() && cost(packets_.front()) <= send_budget_; packets_.pop_front()) {
    send_budget_ -= cost(packets_.front());
    due.push_back(std::move(packets_.front()));
    last_progress_ = now;
  }
  next_wake_ = now + wait(bitrate);
  return due;
}

void SendPacer::refill(Time now, uint32_t bitrate) {
  const double rate = bytes_a_second(bitrate);
  const double earned = rate * std::clamp<Seconds>(now - refilled_at_, 0s, LONGEST_STEP).count();
  const double most = std::max({SEND_SHARE * earned, SEND_SHARE * rate * 0.005, BURST_BYTES});
  send_budget_ = std::min(send_budget_ + SEND_SHARE * earned, most);
  resend_budget_ = std::min(resend_budget_ + RESEND_SHARE * earned, 2 * RESEND_COST);
  refilled_at_ = now;
}

// In whole milliseconds. If it woke exactly when the next packet fits, a retransmission, which costs more, would never
// get its turn.
Time::duration SendPacer::wait(uint32_t bitrate) const {
  const double lacking = packets_.empty() ? std::max((RESEND_COST - send_budget_) / SEND_SHARE,
                                                     (RESEND_COST - resend_budget_) / RESEND_SHARE)
                                          : (cost(packets_.front()) - send_budget_) / SEND_SHARE;
  const Seconds wait(lacking / bytes_a_second(bitrate));
  return std::chrono::ceil<std::chrono::milliseconds>(std::clamp<Seconds>(wait, 1ms, LONGEST_STEP));
}

}
