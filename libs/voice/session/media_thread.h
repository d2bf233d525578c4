#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "base/result.h"
#include "voice/call/controls.h"
#include "voice/session/connection.h"
#include "voice/session/threads.h"

namespace voice {

// A connection on a thread of its own, with real sockets. Copies refer to the same thread. Any thread may call them,
// also after the end. It runs until it fails or is stopped.
class MediaThread {
 public:
  struct Plan {
    Role role = Role::Call;
    Login login;
    ServerFacts server;
    std::shared_ptr<const mls::SigningKey> signing_key;
    std::function<Result<Tracks>(const MediaThread&)> make_tracks;  // on that thread, first; it may wait
    Report report;
  };

  static MediaThread start(const Threads&, Plan);

  void stop(std::optional<Failure> = {}) const;  // the first call counts
  bool has_ended() const;                        // or is about to

 private:
  std::shared_ptr<struct Doorbell> bell_;
};

}
