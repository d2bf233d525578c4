/*
 * Writes and reads the unencrypted datagrams that find a client's outside address and keep its UDP
 * path alive, and tells public addresses from others. A discovery request and its reply share a
 * layout of 74 bytes, whose head repeats the SSRC so that a reply can be matched.
 */
#include "voice/transport/discovery.h"

#include <algorithm>
#include <bit>

#include "voice/transport/wire.h"

namespace voice::transport {
namespace {

constexpr uint16_t REQUEST = 1, REPLY = 2;
constexpr uint32_t KEEPALIVE = 0x1337CAFE, KEEPALIVE_ANSWER = 0x1337F00D;
constexpr size_t SIZE = 74, ADDRESS_AT = 8, PORT_AT = 72;

struct Range {
  std::string_view first;
  int bits;
};
// "::" with 127 bits also covers the loopback address ::1.
constexpr Range NOT_PUBLIC[]{
    {"0.0.0.0", 8},     {"10.0.0.0", 8},    {"100.64.0.0", 10},  {"127.0.0.0", 8},     {"169.254.0.0", 16},
    {"172.16.0.0", 12}, {"192.0.2.0", 24},  {"192.168.0.0", 16}, {"198.51.100.0", 24}, {"203.0.113.0", 24},
    {"224.0.0.0", 4},   {"240.0.0.0", 4},   {"::", 127},         {"fe80::", 10},       {"fc00::", 7},
    {"ff00::", 8},      {"::ffff:0:0", 96}, {"2001:db8::", 32},
};

bool holds(const Range& range, const net::IpAddress& address) {
  const net::IpAddress first = *net::parse_ip_address(range.first);
  for (int bit = 0; bit < range.bits; ++bit)
    if ((first.bytes[bit / 8] ^ address.bytes[bit / 8]) & 0x80 >> bit % 8) return false;
  return first.is_v6 == address.is_v6;
}

std::string head_of(uint16_t type, uint32_t ssrc) {
  std::string head;
  append_u16(head, type);
  // Counts what follows the type and this field: 70 bytes.
  append_u16(head, SIZE - 4);
  append_u32(head, ssrc);
  return head;
}

}

std::string ip_discovery_request(uint32_t ssrc) {
  std::string request = head_of(REQUEST, ssrc);
  // Fills the address and port with zeros.
  request.resize(SIZE);
  return request;
}

Result<net::UdpAddress> parse_ip_discovery_reply(std::string_view datagram, uint32_t ssrc) {
  // The exact size makes the fixed offsets below valid.
  if (datagram.size() != SIZE || !datagram.starts_with(head_of(REPLY, ssrc)))
    return std::unexpected(base::Error{"Invalid voice UDP discovery reply"});
  const std::string_view field = datagram.substr(ADDRESS_AT, PORT_AT - ADDRESS_AT);
  // The text must end with a zero inside its 64 bytes.
  const auto ip = field.contains('\0') ? net::parse_ip_address(field.substr(0, field.find('\0'))) : std::nullopt;
  if (!ip) return std::unexpected(base::Error{"Invalid voice discovery address"});
  const uint16_t port = read_u16(datagram, PORT_AT);
  if (port == 0) return std::unexpected(base::Error{"Invalid voice discovery port"});
  return net::UdpAddress{*ip, port};
}

std::string udp_keepalive(uint32_t counter) {
  std::string datagram;
  append_u32(datagram, KEEPALIVE);
  // Counter 1 goes out as 01 00 00 00.
  append_u32(datagram, std::byteswap(counter));  // the only number with its low byte first
  return datagram;
}

bool is_keepalive_answer(std::string_view datagram) {
  return datagram.size() == 8 && read_u32(datagram, 0) == KEEPALIVE_ANSWER;
}

bool is_public_address(const net::IpAddress& address) {
  return std::ranges::none_of(NOT_PUBLIC, [&](const Range& range) { return holds(range, address); });
}

}
