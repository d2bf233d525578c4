#include "net/headers.h"

#include <algorithm>

#include "base/text/characters.h"

namespace net {
namespace {

char lower(char c) {
  return c >= 'A' && c <= 'Z' ? char(c + 'a' - 'A') : c;
}

}

bool same_name(std::string_view a, std::string_view b) {
  return std::ranges::equal(a, b, {}, lower, lower);
}

std::optional<std::string_view> find_header(const Headers& headers, std::string_view name) {
  const auto found = std::ranges::find_if(headers, [&](const Header& header) { return same_name(header.name, name); });
  if (found == headers.end()) return {};
  return found->value;
}

std::optional<Head> take_head(std::string& received) {
  const size_t end = received.find("\r\n\r\n");
  if (end == received.npos) return {};
  Head head;
  std::string_view lines(received.data(), end);
  for (bool first = true; !lines.empty() || first; first = false) {
    const std::string_view line = lines.substr(0, lines.find("\r\n"));
    lines.remove_prefix(std::min(line.size() + 2, lines.size()));
    const size_t colon = line.find(':');
    if (first)
      head.first_line = line;
    else if (colon != line.npos)
      head.headers.push_back({std::string(line.substr(0, colon)), std::string(text::trim(line.substr(colon + 1)))});
  }
  received.erase(0, end + 4);
  return head;
}

}
