#pragma once

#include <optional>
#include <vector>

#include "voice/session/track.h"

namespace voice {

// What the client is told about one connection, in an order that it can rely on.
class CallStatus {
 public:
  CallStatus(Role role, Report report) : role_(role), report_(std::move(report)) {}

  void report(VoiceEvent);             // passes on Connected only once, and of a stream only that and Ping
  void follow(Flow);                   // reports what has changed since the last call
  void close(std::optional<Failure>);  // reports all speakers as silent, then Ended, then nothing more

  bool is_encrypted = true;

 private:
  const Role role_;
  Report report_;
  Flow told_ = Flow::Stopped;
  bool has_connected_ = false;
  std::vector<UserId> speaking_;
};

}
