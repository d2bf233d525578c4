#include "voice/video/rgba.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <vector>

#include "voice/video/row_pool.h"

namespace voice::video {
namespace {

const base::Error INVALID{"Invalid decoded video picture"};

bool holds(const Plane& plane, size_t row_bytes, size_t rows) {
  return plane.stride >= row_bytes && plane.bytes.size() >= row_bytes &&
         (plane.bytes.size() - row_bytes) / plane.stride >= rows - 1;
}

const uint8_t* row_of(const Plane& plane, size_t row) {
  return plane.bytes.data() + row * plane.stride;
}

// A row with a sample of each kind for every pixel: the compiler turns its conversion into vector instructions.
void convert_row(const uint8_t* y, const uint8_t* u, const uint8_t* v, size_t width, uint8_t* __restrict rgba) {
  static_assert(std::endian::native == std::endian::little);
  const auto channel = [](int value) -> uint32_t { return std::clamp<int16_t>(value >> 8, 0, 255); };
  for (size_t x = 0; x < width; ++x) {
    const int luma = 298 * y[x];
    const uint32_t pixel = channel(luma + 409 * v[x] - 56'992) | channel(luma - 100 * u[x] - 208 * v[x] + 34'784) << 8 |
                           channel(luma + 516 * u[x] - 70'688) << 16 | 0xFF00'0000;
    std::memcpy(rgba + 4 * x, &pixel, 4);
  }
}

struct ChromaRow {
  const uint8_t *u, *v;
  size_t step;
};

ChromaRow chroma_row(const DecodedPicture& picture, size_t y) {
  const uint8_t* u = row_of(picture.u, y / 2);
  return picture.is_nv12 ? ChromaRow{u, u + 1, 2} : ChromaRow{u, row_of(picture.v, y / 2), 1};
}

void double_samples(const uint8_t* from, size_t step, size_t count, uint8_t* __restrict to) {
  for (size_t x = 0; x < count; ++x) to[2 * x] = to[2 * x + 1] = from[x * step];
}

void convert_rows(const DecodedPicture& picture, uint32_t first, uint32_t end, uint8_t* rgba) {
  const size_t pairs = (picture.width + 1) / 2;
  std::vector<uint8_t> u(2 * pairs), v(2 * pairs);
  for (size_t y = first; y < end; ++y) {
    if (y == first || y % 2 == 0) {
      const ChromaRow chroma = chroma_row(picture, y);
      double_samples(chroma.u, chroma.step, pairs, u.data());
      double_samples(chroma.v, chroma.step, pairs, v.data());
    }
    convert_row(row_of(picture.y, y), u.data(), v.data(), picture.width, rgba + y * picture.width * 4);
  }
}

void convert_scaled_rows(const DecodedPicture& picture, std::span<const uint32_t> columns, uint32_t height,
                         uint32_t first, uint32_t end, uint8_t* rgba) {
  const size_t width = columns.size();
  std::vector<uint8_t> luma(width), u(width), v(width);
  for (size_t y = first; y < end; ++y) {
    const size_t from_y = y * picture.height / height;
    const uint8_t* upper = row_of(picture.y, from_y);
    const uint8_t* lower = row_of(picture.y, std::min<size_t>(from_y + 1, picture.height - 1));
    const ChromaRow chroma = chroma_row(picture, from_y);
    for (size_t x = 0; x < width; ++x) {
      const uint32_t left = columns[x], right = std::min(left + 1, picture.width - 1);
      luma[x] = (upper[left] + upper[right] + lower[left] + lower[right] + 2) / 4;
      u[x] = chroma.u[left / 2 * chroma.step];
      v[x] = chroma.v[left / 2 * chroma.step];
    }
    convert_row(luma.data(), u.data(), v.data(), width, rgba + y * width * 4);
  }
}

}

Result<void> validate_decoded_picture(const DecodedPicture& picture) {
  const size_t columns = (size_t{picture.width} + 1) / 2, rows = (size_t{picture.height} + 1) / 2;
  const bool is_valid = picture.width > 0 && picture.height > 0 && holds(picture.y, picture.width, picture.height) &&
                        (picture.is_nv12 ? holds(picture.u, 2 * columns, rows)
                                         : holds(picture.u, columns, rows) && holds(picture.v, columns, rows));
  if (!is_valid) return std::unexpected(INVALID);
  return {};
}

Result<void> convert_picture_to_rgba(const DecodedPicture& picture, uint32_t width, uint32_t height,
                                     std::span<uint8_t> rgba) {
  if (!validate_decoded_picture(picture) || width == 0 || height == 0 || width > picture.width ||
      height > picture.height || rgba.size() != size_t{width} * height * 4)
    return std::unexpected(INVALID);

  if (width == picture.width && height == picture.height) {
    for_rows(width, height, [&](uint32_t first, uint32_t end) { convert_rows(picture, first, end, rgba.data()); });
    return {};
  }
  std::vector<uint32_t> columns(width);
  for (size_t x = 0; x < width; ++x) columns[x] = x * picture.width / width;
  for_rows(width, height, [&](uint32_t first, uint32_t end) {
    convert_scaled_rows(picture, columns, height, first, end, rgba.data());
  });
  return {};
}

}
