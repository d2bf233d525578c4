#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace voice::share {

// What can be shared, as the interface and the preferences name it: "display:2".
struct SourceId {
  enum class Kind { Display, Window, Camera };

  Kind kind = Kind::Display;
  uint64_t number = 0;  // never 0
  bool operator==(const SourceId&) const = default;
};

std::optional<SourceId> parse_source_id(std::string_view);
std::string to_string(const SourceId&);

}
