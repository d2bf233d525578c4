#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace net {

struct Header {
  std::string name;
  std::string value;
};
using Headers = std::vector<Header>;

// The first header of that name, in upper or lower case.
std::optional<std::string_view> find_header(const Headers&, std::string_view name);

bool same_name(std::string_view, std::string_view);

// The first line and the headers of an HTTP/1.1 message.
struct Head {
  std::string first_line;
  Headers headers;
};

// Removes the head from `received` and returns it. None: the empty line at its end hasn't arrived yet.
std::optional<Head> take_head(std::string& received);

}
