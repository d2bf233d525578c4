#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "voice/session/track.h"

namespace voice::signaling {

// Checks whether the server still answers, and how long that takes. One missed answer is forgiven.
class Heartbeat {
 public:
  enum class Due { Nothing, Beat, GiveUp };

  void start(std::chrono::milliseconds interval);  // the first beat is due at once
  void stop();
  bool is_started() const { return interval_.has_value(); }

  Due advance(Time);  // Beat: send nonce()
  uint64_t nonce() const { return nonce_; }

  struct Answer {
    std::optional<std::chrono::milliseconds> round_trip;  // none: it answers a beat that was missed
  };
  std::optional<Answer> acknowledge(uint64_t nonce, Time);  // none: we wait for no such answer

 private:
  std::optional<std::chrono::milliseconds> interval_;
  std::optional<Time> sent_at_;
  uint64_t nonce_ = 0;
  uint64_t unanswered_ = 0;
};

}
