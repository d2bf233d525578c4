#include "voice/signaling/heartbeat.h"

namespace voice::signaling {

void Heartbeat::start(std::chrono::milliseconds interval) {
  interval_ = interval;
  sent_at_.reset();
}

void Heartbeat::stop() {
  interval_.reset();
  unanswered_ = 0;
}

Heartbeat::Due Heartbeat::advance(Time now) {
  constexpr uint64_t MOST_UNANSWERED = 2;
  if (!interval_ || (sent_at_ && now < *sent_at_ + *interval_)) return Due::Nothing;
  if (unanswered_ == MOST_UNANSWERED) return Due::GiveUp;
  ++unanswered_;
  ++nonce_;
  sent_at_ = now;
  return Due::Beat;
}

std::optional<Heartbeat::Answer> Heartbeat::acknowledge(uint64_t nonce, Time now) {
  if (nonce > nonce_ || nonce_ - nonce >= unanswered_) return {};
  unanswered_ = 0;
  if (nonce != nonce_ || !sent_at_) return Answer{};
  return Answer{std::chrono::duration_cast<std::chrono::milliseconds>(now - *sent_at_)};
}

}
