#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/result.h"
#include "net/udp.h"

// The datagrams that aren't media: the server says which public address we have, and we keep the path open.
namespace voice::transport {

std::string ip_discovery_request(uint32_t ssrc);
Result<net::UdpAddress> parse_ip_discovery_reply(std::string_view datagram, uint32_t ssrc);

std::string udp_keepalive(uint32_t counter);
bool is_keepalive_answer(std::string_view datagram);

// A server that names a private address could make us send into the user's own network.
bool is_public_address(const net::IpAddress&);

}
