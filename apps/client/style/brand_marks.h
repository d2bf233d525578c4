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

// The picture of a platform in the list of accounts to add.
struct ConnectionIcon {
  std::string uri;  // "bytes://conn-add-github.svg"
  std::string svg;
};
std::optional<ConnectionIcon> connection_icon(std::string_view platform);

}
