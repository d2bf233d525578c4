#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "base/result.h"
#include "voice/session/wires.h"

namespace voice {

// The path of a connection's datagrams: opens it, discovers our public address, and keeps the path alive. Every error
// ends the connection.
class MediaPath {
 public:
  MediaPath(Role role, Wires& wires) : role_(role), wires_(wires) {}

  Result<void> open(const net::UdpAddress& server, uint32_t ssrc, Time);
  bool is_open() const { return is_open_; }
  bool is_discovering() const { return discovery_.has_value(); }

  std::optional<net::UdpAddress> take_discovery_reply(std::string_view datagram);  // none: it is something else
  void take_keepalive_answer(Time);
  void expect_answer(Time by);  // if the server answers at all
  Result<void> tick(Time);

  // A network may be gone for a moment: `failure` is returned only when all sends have failed for 10 s.
  Result<void> send(std::string_view datagram, const char* failure, Time);

 private:
  struct Discovery {
    uint32_t ssrc;
    Time ask_again_at, give_up_at;
  };

  const Role role_;
  Wires& wires_;
  bool is_open_ = false;
  std::optional<Discovery> discovery_;
  Time keepalive_at_;
  uint32_t keepalives_ = 0;
  std::optional<Time> answer_due_;  // none: no keepalive was ever answered
  std::optional<Time> failing_since_;
};

}
