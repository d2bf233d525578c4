#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "net/task.h"

namespace net {

struct IpAddress {
  bool is_v6 = false;
  std::array<uint8_t, 16> bytes{};  // IPv4 has the first four; all zero: any
  auto operator<=>(const IpAddress&) const = default;
};

constexpr IpAddress LOOPBACK{.bytes = {127, 0, 0, 1}};

std::optional<IpAddress> parse_ip_address(std::string_view);  // "192.0.2.1", "2001:db8::1", and nothing around it
std::string to_string(const IpAddress&);

struct UdpAddress {
  IpAddress ip;
  uint16_t port = 0;
  auto operator<=>(const UdpAddress&) const = default;
};

struct Datagram {
  std::string_view bytes;  // until the socket's next take()
  UdpAddress from;
};

// Belongs to the loop of the thread that bound it. Copies share it.
class UdpSocket {
 public:
  static Result<UdpSocket> bind(UdpAddress);  // port 0: any free one
  Result<void> connect(UdpAddress) const;     // from now on it receives only from there
  uint16_t port() const;

  // These never wait. False: the datagram was dropped.
  bool send(std::string_view) const;
  bool send_to(UdpAddress, std::string_view) const;

  Task<> readable() const;               // waits until take() may return something
  std::optional<Datagram> take() const;  // none: nothing waits

 private:
  std::shared_ptr<struct UdpState> state_;
};

}
