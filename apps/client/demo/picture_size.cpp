/*
 * Finds the width and height of a picture from its header, without decoding any pixels.
 * picture_size checks the length once, then the signature decides the layout. PNG and JPEG store
 * numbers with the high byte first, GIF and WebP with the low byte first.
 */
#include "demo/picture_size.h"

namespace demo {
namespace {

using namespace std::string_view_literals;

// The cast matters where char is signed: a byte such as 0xFF would otherwise set the higher bits
// too. 01 2C gives 300.
uint32_t big(std::string_view bytes, size_t at, int count) {
  uint32_t number = 0;
  for (int i = 0; i < count; ++i) number = number << 8 | uint8_t(bytes[at + i]);
  return number;
}

uint32_t little(std::string_view bytes, size_t at, int count) {
  uint32_t number = 0;
  for (int i = count - 1; i >= 0; --i) number = number << 8 | uint8_t(bytes[at + i]);
  return number;
}

// A JPEG is a chain of segments; the size is in the one that starts the frame.
std::optional<PictureSize> jpeg_size(std::string_view bytes) {
  size_t at = 2;
  // The last byte read for a frame is at + 8, so a frame beyond the given bytes gives no size.
  while (at + 9 < bytes.size() && uint8_t(bytes[at]) == 0xFF) {
    const uint8_t marker = bytes[at + 1];
    const bool starts_frame = marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
    if (starts_frame) return PictureSize{big(bytes, at + 7, 2), big(bytes, at + 5, 2)};
    // The length counts its own two bytes but not the marker: a length of 16 at position 2 leads
    // to 20.
    at += 2 + big(bytes, at + 2, 2);
  }
  return {};
}

std::optional<PictureSize> webp_size(std::string_view bytes) {
  const std::string_view kind = bytes.substr(12, 4);
  if (kind == "VP8 ") return PictureSize{little(bytes, 26, 2) & 0x3FFF, little(bytes, 28, 2) & 0x3FFF};
  // This format stores each side minus one.
  if (kind == "VP8X") return PictureSize{little(bytes, 24, 3) + 1, little(bytes, 27, 3) + 1};
  if (kind != "VP8L") return {};
  const uint32_t packed = little(bytes, 21, 4);
  return PictureSize{(packed & 0x3FFF) + 1, (packed >> 14 & 0x3FFF) + 1};
}

}

std::optional<PictureSize> picture_size(std::string_view bytes) {
  // The furthest fixed reads, in webp_size, end at byte 29.
  constexpr size_t LONGEST_HEADER = 30;
  if (bytes.size() < LONGEST_HEADER) return {};
  if (bytes.starts_with("\x89PNG\r\n\x1A\n"sv)) return PictureSize{big(bytes, 16, 4), big(bytes, 20, 4)};
  if (bytes.starts_with("GIF8"sv)) return PictureSize{little(bytes, 6, 2), little(bytes, 8, 2)};
  if (bytes.starts_with("\xFF\xD8\xFF"sv)) return jpeg_size(bytes);
  if (bytes.starts_with("RIFF"sv) && bytes.substr(8, 4) == "WEBP") return webp_size(bytes);
  return {};
}

}
