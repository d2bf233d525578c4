#pragma once

#include <string>
#include <string_view>

#include "base/result.h"
#include "voice/call/voice_event.h"

// Which voice servers may be given a token.
namespace voice::signaling {

struct Endpoint {
  std::string url;
  bool is_custom_server = false;  // on the host of the server that the user chose: may be private or unencrypted
};

// `named` is what the service said, mostly a bare host and port.
Result<Endpoint, Failure> parse_voice_endpoint(std::string_view named, std::string_view base_address);

}
