#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace text {

// A web address, taken apart as browsers do it (URL standard).
struct Url {
  std::string scheme;  // lower case, without ":"
  std::string username, password;
  std::optional<std::string> host;  // "[::1]" keeps its brackets; none: mailto:, data: and the like
  std::optional<uint16_t> port;     // none: the scheme's own
  std::string path;
  std::optional<std::string> query, fragment;  // without "?" and "#"
  bool operator==(const Url&) const = default;
};

// A relative address needs its base.
std::optional<Url> parse_url(std::string_view, const Url* base = nullptr);
std::string to_string(const Url&);

std::string origin(const Url&);  // "https://example.com:8443"

// This machine's own: localhost, 127.0.0.0/8, [::1].
bool is_loopback(std::string_view host);

}
