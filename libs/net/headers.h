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

// The first of that name, in capitals or not.
std::optional<std::string_view> find_header(const Headers&, std::string_view name);

bool same_name(std::string_view, std::string_view);

// What an HTTP/1.1 message begins with.
struct Head {
  std::string first_line;
  Headers headers;
};

// Takes it out of `received` once the empty line after it is there.
std::optional<Head> take_head(std::string& received);

}
