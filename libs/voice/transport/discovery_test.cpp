#include <doctest/doctest.h>

#include "voice/transport/discovery.h"

using namespace voice::transport;

TEST_CASE("discovery: a reply is ours, whole, and holds an address") {
  const auto read = [](std::string address, std::string port, uint32_t ssrc = 9) {
    address.resize(64);
    const auto found = parse_ip_discovery_reply(std::string("\0\2\0\x46\0\0\0\x09", 8) + address + port, ssrc);
    return found ? to_string(found->ip) + " " + std::to_string(found->port) : found.error().text;
  };
  CHECK(read("203.0.113.7", "\xC3\x50") == "203.0.113.7 50000");
  CHECK(read("2001:db8:0::1", "\xC3\x50") == "2001:db8::1 50000");
  CHECK(read("203.0.113.7", "\xC3\x50", 8) == "Invalid voice UDP discovery reply");
  CHECK(read("203.0.113.7", "\xC3") == "Invalid voice UDP discovery reply");
  CHECK(read("203.0.113.7x", "\xC3\x50") == "Invalid voice discovery address");
  CHECK(read(std::string(64, '1'), "\xC3\x50") == "Invalid voice discovery address");
  CHECK(read("203.0.113.7", std::string(2, 0)) == "Invalid voice discovery port");
}

TEST_CASE("discovery: the edges of what is public") {
  const auto is_public = [](std::string_view text) { return is_public_address(net::parse_ip_address(text).value()); };
  for (const std::string text :
       {"100.63.255.255", "100.128.0.1", "172.15.0.1", "172.32.0.1", "198.18.0.1", "2600::1", "a00::1", "32.1.13.184"})
    CHECK_MESSAGE(is_public(text), text);
  for (const std::string text : {"100.64.0.1", "172.31.0.1", "127.0.0.1", "255.255.255.255", "::", "::1", "febf::1",
                                 "fd00::1", "::ffff:8.8.8.8"})
    CHECK_MESSAGE(!is_public(text), text);
}
