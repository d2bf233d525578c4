#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "voice/transport/rtp.h"

// What protects packets between a client and its voice server.
namespace voice::transport {

inline constexpr std::string_view MODE = "aead_xchacha20_poly1305_rtpsize";

using Key = std::array<uint8_t, 32>;

// RTP and RTCP share a port.
bool is_rtcp(std::string_view datagram);

class Cipher {
 public:
  // Both directions use one key, so a server counts from elsewhere than its client.
  explicit Cipher(const Key&, uint32_t counter = 0);
  ~Cipher();
  Cipher(const Cipher&) = delete;
  Cipher& operator=(const Cipher&) = delete;

  Result<std::string> seal(const Rtp&);
  Result<std::string> seal_rtcp(std::string_view compound);

  // None: malformed, forged, or of a type that calls don't use. The counter is the datagram's last four bytes.
  std::optional<Rtp> open(std::string_view datagram) const;
  std::optional<std::string> open_rtcp(std::string_view datagram) const;

 private:
  Result<std::string> seal_behind(std::string packet, size_t clear);
  std::optional<std::string> open_behind(std::string_view datagram, size_t clear) const;

  Key key_;
  uint32_t counter_;
};

}
