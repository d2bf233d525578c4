#pragma once

#include <functional>
#include <string_view>

#include "net/udp.h"
#include "voice/signaling/messages.h"

namespace voice {

// All that a connection does to the world: real sockets, or a test's record. Nothing here waits or calls back.
class Wires {
 public:
  enum class Udp { Open, NotBound, NotConnected };

  virtual ~Wires() = default;

  virtual void open_socket(bool is_resume) = 0;  // cuts the old one, which reports nothing more
  virtual void send_signal(signaling::Signal) = 0;
  virtual Udp open_udp(const net::UdpAddress& server) = 0;
  virtual bool send_datagram(std::string_view) = 0;
  virtual std::function<void()> waker() = 0;
};

}
