#pragma once

#include <optional>
#include <vector>

#include "voice/session/track.h"

namespace voice {

// What the client is told about one connection, in an order that it can rely on.
class CallStatus {
 public:
  CallStatus(Role role, Report report) : role_(role), report_(std::move(report)) {}

  void report(VoiceEvent);             // Connected passes once; of a stream only that and Ping
  void follow(Flow);                   // tells what has changed since it was last called
  void close(std::optional<Failure>);  // who speaks falls silent; then Ended, and nothing after it

  bool is_encrypted = true;

 private:
  const Role role_;
  Report report_;
  Flow told_ = Flow::Stopped;
  bool has_connected_ = false;
  std::vector<UserId> speaking_;
};

}
