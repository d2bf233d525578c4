#include "media/net_images/default_avatars.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "media/address_forms.h"

namespace net_images {
namespace {

using Rgb = std::array<uint8_t, 3>;

constexpr Rgb BACKGROUNDS[] = {{0xC4, 0x51, 0x1F}, {0x6E, 0x66, 0x5F}, {0x3F, 0x8F, 0x7B},
                               {0xC7, 0x86, 0x2B}, {0xB8, 0x43, 0x3F}, {0x8A, 0x5A, 0x7A}};
constexpr Rgb BUBBLE{0xFF, 0xF6, 0xEF};
constexpr size_t COUNT = std::size(BACKGROUNDS);

// How much of a pixel the speech bubble covers, 0 to 1, from the distance to its edge. The bubble is a rounded box with
// a corner hanging down.
float bubble_at(float x, float y) {
  constexpr float LEFT = 32, TOP = 34, RIGHT = 96, BOTTOM = 81, ROUNDING = 7, TIP = 93;
  const float beside = std::max({LEFT + ROUNDING - x, x - (RIGHT - ROUNDING), 0.f});
  const float above = std::max({TOP + ROUNDING - y, y - (BOTTOM - ROUNDING), 0.f});
  const float from_box = std::hypot(beside, above) - ROUNDING;
  const float from_corner = std::max({LEFT - x, TOP + ROUNDING - y, (x - LEFT + y - TIP) / std::sqrt(2.f)});
  return std::clamp(0.5f - std::min(from_box, from_corner), 0.f, 1.f);
}

// Must be fast, since the first frame waits for these pictures.
imaging::Picture draw(const Rgb& background) {
  constexpr uint32_t SIDE = 128;
  static const auto covered = [] {
    std::array<uint8_t, SIDE * SIDE> pixels;
    for (uint32_t y = 0; y < SIDE; ++y)
      for (uint32_t x = 0; x < SIDE; ++x)
        pixels[y * SIDE + x] = uint8_t(bubble_at(float(x) + 0.5f, float(y) + 0.5f) * 255);
    return pixels;
  }();
  imaging::Picture picture(SIDE, SIDE);
  uint8_t* channel = picture.rgba.data();
  for (const uint8_t part : covered) {
    for (size_t i = 0; i < 3; ++i) *channel++ = uint8_t((background[i] * (255 - part) + BUBBLE[i] * part) / 255);
    *channel++ = 255;
  }
  return picture;
}

std::optional<size_t> number_in(std::string_view address) {
  constexpr std::string_view FOLDER = "/embed/avatars/";
  const size_t at = address.find(FOLDER);
  if (at == address.npos) return {};
  address.remove_prefix(at + FOLDER.size());
  const auto number = video::parse_count(address.substr(0, address.find_first_of(".?/")));
  return number ? std::optional(*number % COUNT) : std::nullopt;
}

}

std::optional<DefaultAvatar> default_avatar(std::string_view address) {
  const auto number = number_in(address);
  if (!number) return {};
  return DefaultAvatar{draw(BACKGROUNDS[*number]), BACKGROUNDS[*number]};
}

}
