/*
 * Reads BMP files with a palette, with 16, 24 or 32 bits a pixel, and with channel masks, but no
 * compressed ones. read_header() does all checks of sizes and offsets, so that read_pixel() can
 * take bytes from a row without asking again. bmp_size() and decode_bmp() both go through it and
 * therefore refuse the same damaged files. The output is RGBA from the top row down.
 */
#include <algorithm>
#include <array>
#include <bit>
#include <iterator>

#include "imaging/bytes.h"
#include "imaging/formats.h"

namespace imaging {
namespace {

// The bits of a channel in a pixel of 16 or 32 bits.
struct Channel {
  // 0: the pixels don't have this channel.
  uint32_t mask = 0;

  uint8_t of(uint32_t pixel) const {
    if (!mask) return 0;
    // Stretches the channel to 0 to 255: with the mask 0x7C00, 0x4000 is 16 of at most 31, which
    // gives 131. In 64 bits, because a wide mask times 255 wouldn't fit into 32.
    const uint32_t shift = uint32_t(std::countr_zero(mask)), most = mask >> shift;
    return uint8_t(uint64_t((pixel & mask) >> shift) * 255 / most);
  }
};

struct Header {
  uint32_t width = 0, height = 0, bits = 0;
  bool from_top = false;
  std::array<Channel, 4> channels;
  std::string_view colours, pixels;

  // Rows are padded to a multiple of 4 bytes: 5 pixels of 24 bits are 15 bytes and take 16.
  size_t row_size() const { return (size_t(width) * bits + 31) / 32 * 4; }
};

base::Error damaged() {
  return {"the BMP file is damaged"};
}

Result<Header> read_header(std::string_view file) {
  constexpr size_t FILE_HEADER = 14, SMALLEST = FILE_HEADER + 40;
  constexpr uint32_t PLAIN = 0, MASKS = 3, MASKS_WITH_ALPHA = 6;
  if (file.size() < SMALLEST) return std::unexpected(damaged());
  const uint32_t pixels_at = little32(file, 10), header_size = little32(file, 14), packing = little32(file, 30);
  // A negative height means that the top row comes first. Below it is negated as an unsigned
  // number, since the smallest int32_t has no positive counterpart.
  const auto height = int32_t(little32(file, 22));
  Header header{.width = little32(file, 18),
                .height = height < 0 ? 0u - uint32_t(height) : uint32_t(height),
                .bits = little16(file, 28),
                .from_top = height < 0};
  if (const auto fits = checked_size(header.width, header.height); !fits) return std::unexpected(fits.error());
  // The subtraction can't wrap, as the file has at least SMALLEST bytes. With both offsets inside
  // the file, the substr() calls below don't throw.
  if (header_size < 40 || header_size > file.size() - FILE_HEADER || pixels_at > file.size())
    return std::unexpected(damaged());
  const bool masked = packing == MASKS || packing == MASKS_WITH_ALPHA;
  constexpr uint32_t DEPTHS[] = {1, 4, 8, 16, 24, 32};
  if ((packing != PLAIN && !masked) || std::ranges::find(DEPTHS, header.bits) == std::end(DEPTHS))
    return std::unexpected(base::Error{"BMP files of this kind aren't supported"});

  // Without masks, 16 bits hold five for each colour. The empty fourth mask makes the pixels
  // opaque.
  header.channels = header.bits == 16 ? std::array<Channel, 4>{{{0x7C00}, {0x3E0}, {0x1F}, {0}}}
                                      : std::array<Channel, 4>{{{0xFF0000}, {0xFF00}, {0xFF}, {0}}};
  if (masked) {
    constexpr size_t MASKS_AT = FILE_HEADER + 40;
    // The masks start after the first 40 bytes of the header, whether they belong to a longer
    // header or follow a short one. An alpha mask exists only in a header of 56 bytes or more, or
    // with its own packing.
    const size_t count = header_size >= 56 || packing == MASKS_WITH_ALPHA ? 4 : 3;
    if (file.size() < MASKS_AT + count * 4) return std::unexpected(damaged());
    for (size_t i = 0; i < count; ++i) header.channels[i] = {little32(file, MASKS_AT + i * 4)};
  }
  header.colours = file.substr(FILE_HEADER + header_size);
  header.pixels = file.substr(pixels_at);
  if (header.pixels.size() < header.row_size() * header.height) return std::unexpected(damaged());
  return header;
}

void read_pixel(const Header& header, std::string_view row, uint32_t x, uint8_t* pixel) {
  if (header.bits <= 8) {
    const uint32_t bit = x * header.bits;
    // The leftmost pixel has the highest bits. With 4 bits, x = 2 starts at bit 8 and takes the
    // upper half of byte 1, and x = 3 takes the lower half.
    const uint32_t number = byte_at(row, bit / 8) >> (8 - header.bits - bit % 8) & ((1u << header.bits) - 1);
    // A number beyond the palette leaves the colour as it was in the buffer. Entries have 4 bytes
    // in the order blue, green, red, so they are read backwards.
    if (const size_t at = size_t(number) * 4; at + 3 < header.colours.size())
      for (size_t i = 0; i < 3; ++i) pixel[i] = byte_at(header.colours, at + 2 - i);
    pixel[3] = 255;
  } else if (header.bits == 24) {
    for (size_t i = 0; i < 3; ++i) pixel[i] = byte_at(row, size_t(x) * 3 + 2 - i);
    pixel[3] = 255;
  } else {
    const uint32_t value = header.bits == 16 ? little16(row, size_t(x) * 2) : little32(row, size_t(x) * 4);
    for (size_t i = 0; i < 3; ++i) pixel[i] = header.channels[i].of(value);
    pixel[3] = header.channels[3].mask ? header.channels[3].of(value) : 255;
  }
}

}

Result<Size> bmp_size(std::string_view file) {
  const auto header = read_header(file);
  if (!header) return std::unexpected(header.error());
  return Size{header->width, header->height};
}

Result<void> decode_bmp(std::string_view file, std::span<uint8_t> rgba) {
  const auto header = read_header(file);
  if (!header) return std::unexpected(header.error());
  for (uint32_t y = 0; y < header->height; ++y) {
    const std::string_view row = header->pixels.substr(header->row_size() * y, header->row_size());
    // Usually the bottom row comes first: of 3 rows, row 0 in the file goes to row 2. The buffer
    // must hold 4 bytes for each pixel.
    uint8_t* pixel = rgba.data() + size_t(header->from_top ? y : header->height - 1 - y) * header->width * 4;
    for (uint32_t x = 0; x < header->width; ++x) read_pixel(*header, row, x, pixel + size_t(x) * 4);
  }
  return {};
}

}
