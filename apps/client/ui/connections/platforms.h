#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"
#include "toolkit/fwd.h"

// The platforms whose accounts people connect, by the service's names for them.
namespace ui::connections {

std::string platform_name(std::string_view type);

// The address of the platform's logo in the brand's colour. Logos that are white are dark on a white ground. Empty: it
// has none.
enum class Ground : uint8_t { Card, White };
std::string platform_mark(toolkit::Context&, std::string_view type, Ground = Ground::Card);

// What the service knows about an account there.
struct Statistic {
  std::string value;      // empty: a badge, like "Verified"
  const char* text = "";  // "{n} Followers"
  bool highlighted = false;
  std::string_view game{};  // of counted items: the game whose logo precedes the number
};
std::vector<Statistic> statistics(std::string_view type, const json::Value& metadata);

std::optional<int64_t> created_ms(const json::Value& metadata);  // a time without an offset is UTC

// For the settings: "Member since …" and one line of counts.
std::vector<std::string> metadata_lines(const json::Value& metadata);

}
