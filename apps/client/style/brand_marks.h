#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The logos of the platforms whose accounts people can connect, by the service's names for them: "github",
// "amazon-music".
namespace brand_marks {

struct Mark {
  uint32_t colour = 0;  // the brand's, 0xRRGGBB; white if its own couldn't be seen on dark
  std::string svg;      // 24 × 24, in that colour
};

std::optional<Mark> find(std::string_view platform);

}
