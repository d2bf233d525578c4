#pragma once

#include <cstdint>
#include <string>

#include "net/headers.h"

namespace discord::testing {

// A request as the test server got it. The path is without "/api/v9".
struct Seen {
  std::string method, path, body;
  net::Headers headers;
};

// What goes wrong with an answer. The last four kinds begin after `after` bytes.
struct Fault {
  enum Kind : uint8_t { Status, RateLimit, Stall, Cut, Slow, Garble } kind{};  // Slow: byte by byte
  int status = 500;
  int code = 0;  // the service's error code that comes with a Status
  std::string message = "A fault of the test server";
  std::string method = {};  // empty: any
  double seconds = 0;       // asked for by RateLimit
  bool is_global = false;   // a RateLimit of the whole account
  int times = 1;
  size_t after = 0;
};

}
