#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The marks of the platforms whose accounts people connect, by the service's names for them: "github", "amazon-music".
namespace brand_marks {

struct Mark {
  uint32_t colour = 0;  // of the brand, 0xRRGGBB; white where its own would vanish on dark
  std::string svg;      // 24 × 24, in that colour
};

std::optional<Mark> find(std::string_view platform);

}
