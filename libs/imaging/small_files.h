#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include <zlib.h>

// Makes small files for tests which the picture libraries can't write.
namespace imaging::testing {

struct GifFrame {
  uint8_t x = 0, y = 0, width = 0, height = 0;
  std::string_view colours;  // a letter for each pixel: r, g, b, or a space for a transparent one
  uint8_t disposal = 0, hundredths = 0;
  bool interlaced = false;
};

inline std::string gif(uint8_t width, uint8_t height, const std::vector<GifFrame>& frames) {
  constexpr std::string_view LETTERS = "rgb ";
  std::string file = "GIF89a";
  const auto put = [&](std::initializer_list<int> bytes) {
    for (const int byte : bytes) file += char(byte);
  };
  put({width, 0, height, 0, 0x81, 0, 0});
  put({255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0});
  for (const GifFrame& frame : frames) {
    put({0x21, 0xF9, 4, frame.disposal << 2 | 1, frame.hundredths, 0, 3, 0});
    put({0x2C, frame.x, 0, frame.y, 0, frame.width, 0, frame.height, 0, frame.interlaced ? 0x40 : 0, 2});
    // Codes have three bits. A reset (4) before each colour keeps them from growing; 5 ends the picture.
    std::string block;
    uint32_t bits = 0, count = 0;
    const auto code = [&](size_t value) {
      bits |= uint32_t(value) << count;
      for (count += 3; count >= 8; count -= 8, bits >>= 8) block += char(bits);
    };
    for (const char letter : frame.colours) code(4), code(LETTERS.find(letter));
    code(5), code(0), code(0);
    put({int(block.size())});
    file += block;
    put({0});
  }
  return file += ';';
}

// A grey picture with that many scans, all of them empty.
inline std::string progressive_jpeg(uint16_t side, int scans) {
  std::string file = "\xFF\xD8";
  const auto put = [&](std::initializer_list<int> bytes, size_t zeros = 0) {
    for (const int byte : bytes) file += char(byte);
    file.append(zeros, '\0');
  };
  put({0xFF, 0xDB, 0, 67, 0});
  file.append(64, '\1');
  put({0xFF, 0xC2, 0, 11, 8, side >> 8, side & 255, side >> 8, side & 255, 1, 1, 0x11, 0});
  put({0xFF, 0xC4, 0, 20, 0x00, 1}, 16);
  put({0xFF, 0xC4, 0, 20, 0x10, 1}, 16);
  put({0xFF, 0xDA, 0, 8, 1, 1, 0, 0, 0, 0});
  for (int i = 1; i < scans; ++i) put({0xFF, 0xDA, 0, 8, 1, 1, 0, 1, 63, 0});
  put({0xFF, 0xD9});
  return file;
}

// Adds that many compressed texts to a PNG file.
inline std::string with_texts(std::string png, int count, size_t letters) {
  const auto number = [](size_t value) {
    std::string bytes;
    for (const int shift : {24, 16, 8, 0}) bytes += char(value >> shift);
    return bytes;
  };
  const std::string text(letters, ' ');
  std::string packed(compressBound(letters), '\0');
  uLongf size = packed.size();
  compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(text.data()), letters);
  const std::string chunk = std::string("zTXta\0\0", 7) + packed.substr(0, size);
  const std::string whole = number(chunk.size() - 4) + chunk +
                            number(crc32(0, reinterpret_cast<const Bytef*>(chunk.data()), uInt(chunk.size())));
  constexpr size_t AFTER_HEADER = 33;
  for (int i = 0; i < count; ++i) png.insert(AFTER_HEADER, whole);
  return png;
}

}
