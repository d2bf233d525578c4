#include "discord/testing/media_size.h"

namespace discord::testing {
namespace {

// Big-endian; 0 behind the end.
uint32_t number_at(std::string_view bytes, size_t at, size_t length) {
  uint32_t number = 0;
  for (size_t i = at; i < at + length; ++i) number = number << 8 | (i < bytes.size() ? uint8_t(bytes[i]) : 0);
  return number;
}

std::optional<MediaSize> jpeg_size(std::string_view file) {
  for (size_t at = 2; at + 9 < file.size(); at += 2 + number_at(file, at + 2, 2)) {
    const uint32_t marker = number_at(file, at, 2);
    if (marker >= 0xFFC0 && marker <= 0xFFC2) return MediaSize{number_at(file, at + 7, 2), number_at(file, at + 5, 2)};
  }
  return {};
}

// The header of the first track with a picture ends with its size.
std::optional<MediaSize> mp4_size(std::string_view file) {
  for (size_t at = file.find("tkhd"); at != file.npos; at = file.find("tkhd", at + 4)) {
    const size_t end = at - 4 + number_at(file, at - 4, 4);
    if (const uint32_t width = number_at(file, end - 8, 2)) return MediaSize{width, number_at(file, end - 4, 2)};
  }
  return {};
}

}

std::optional<MediaSize> media_size(std::string_view file) {
  if (file.starts_with("\x89PNG")) return MediaSize{number_at(file, 16, 4), number_at(file, 20, 4)};
  if (file.starts_with("GIF8") && file.size() > 9)
    return MediaSize{uint8_t(file[6]) + uint8_t(file[7]) * 256u, uint8_t(file[8]) + uint8_t(file[9]) * 256u};
  if (file.starts_with("\xFF\xD8")) return jpeg_size(file);
  if (file.substr(0, 12).contains("ftyp")) return mp4_size(file);
  return {};
}

}
