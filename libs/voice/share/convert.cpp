/*
 * Turns captured pictures into the planar YUV an encoder reads, or into smaller RGBA pictures for
 * showing. convert_frame works on pairs of rows, because a block of two by two pixels shares one
 * chroma sample. At equal size it reads the frame's own rows; otherwise a Scaler makes each row
 * first, and both ways end in write_luma and write_chroma. video::for_rows hands out ranges of
 * rows, so the work on one range writes only its own rows and shares read-only tables with the
 * others.
 */
#include "voice/share/convert.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstring>
#include <vector>

#include "voice/video/row_pool.h"

namespace voice::share {
namespace {

// A pixel is 0xXXRRGGBB. Masked with this, it holds red and blue in 16 bits each, and both are added at once.
constexpr uint32_t RED_AND_BLUE = 0x00FF00FF;

// The copy allows a row that isn't aligned for 32 bits. Blue ends up in the lowest byte on a
// little-endian machine, which the shifts below count on.
uint32_t pixel_at(const uint8_t* row, size_t x) {
  uint32_t pixel;
  std::memcpy(&pixel, row + 4 * x, 4);
  return pixel;
}

const uint8_t* row_of(const CapturedFrame& frame, size_t y) {
  return &frame.pixels[y * frame.size.width * 4];
}

// Rounds to nearest in each channel. Four bytes add up to at most 1020, so the sum for blue can't
// reach red at bit 16, and the mask after the shift removes the bits of red that slid down. The
// top byte comes out as zero, and callers rely on that.
uint32_t average(uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
  const auto mean = [&](uint32_t mask, uint32_t half) {
    return ((a & mask) + (b & mask) + (c & mask) + (d & mask) + half) >> 2 & mask;
  };
  return mean(RED_AND_BLUE, 0x020002) | mean(0xFF00, 0x0200);
}

void write_luma(const uint8_t* row, size_t width, uint8_t* __restrict luma) {
  for (size_t x = 0; x < width; ++x) {
    const uint32_t pixel = pixel_at(row, x);
    const uint16_t red = pixel >> 16 & 0xFF, green = pixel >> 8 & 0xFF, blue = pixel & 0xFF;
    // The weights add up to 220, so the largest sum is 220 * 255 + 128 = 56228 and fits 16 bits.
    // The result runs from 16 to 235.
    luma[x] = (uint16_t(66 * red + 129 * green + 25 * blue + 128) >> 8) + 16;
  }
}

// STEP is the distance between two samples of one plane: 2 where u and v alternate, 1 where each
// has its own plane.
template <size_t STEP>
void write_chroma(const uint8_t* upper, const uint8_t* lower, size_t width, uint8_t* __restrict u,
                  uint8_t* __restrict v) {
  for (size_t x = 0; x < width / 2; ++x) {
    const uint32_t pixel =
        average(pixel_at(upper, 2 * x), pixel_at(upper, 2 * x + 1), pixel_at(lower, 2 * x), pixel_at(lower, 2 * x + 1));
    // Red needs no mask, since average() has cleared the byte above it.
    const int16_t red = pixel >> 16, green = pixel >> 8 & 0xFF, blue = pixel & 0xFF;
    // The sums stay within 112 * 255 + 128 = 28688 on either side of zero, so int16_t holds them.
    // The shift rounds negative sums down.
    u[x * STEP] = (int16_t(-38 * red - 74 * green + 112 * blue + 128) >> 8) + 128;
    v[x * STEP] = (int16_t(112 * red - 94 * green - 18 * blue + 128) >> 8) + 128;
  }
}

// A place between two pixels; the second one's weight is in 256ths.
struct Tap {
  uint32_t first, second, weight;
};

std::vector<Tap> build_axis_table(uint32_t source_length, uint32_t length) {
  std::vector<Tap> taps(length);
  for (uint32_t at = 0; at < length; ++at) {
    // Matches the centres of pixels, not their edges. From 4 pixels to 2, the first place is 4 *
    // 0.5 / 2 - 0.5 = 0.5, halfway between pixels 0 and 1. Enlarging gives places outside the
    // source, which are clamped to the edge pixel. The source must have at least one pixel.
    const double place = std::clamp(source_length * (at + 0.5) / length - 0.5, 0.0, source_length - 1.0);
    const uint32_t first = place;
    taps[at] = {first, std::min(first + 1, source_length - 1), uint32_t((place - first) * 256)};
  }
  return taps;
}

// Bilinear, into the middle of a size of another shape.
class Scaler {
 public:
  // Keeps a reference, so the frame has to outlive the Scaler.
  Scaler(const CapturedFrame& frame, Size to) : frame_(frame) {
    const Size from = frame.size;
    // The smaller factor makes both sides fit. 1440x1080 into 1920x1080 gives min(1.33, 1) = 1, so
    // 1440 columns with 240 to the left of them. A very flat source still keeps one row or column.
    const double factor = std::min(double(to.width) / from.width, double(to.height) / from.height);
    columns_ = build_axis_table(from.width, std::clamp<uint32_t>(std::lround(from.width * factor), 1, to.width));
    rows_ = build_axis_table(from.height, std::clamp<uint32_t>(std::lround(from.height * factor), 1, to.height));
    left_ = (to.width - columns_.size()) / 2;
    top_ = (to.height - rows_.size()) / 2;
  }

  // The bars at the sides are left as they are.
  void sample_scaled_row(size_t y, std::span<uint8_t> row, std::vector<uint16_t>& blended) const {
    // Zeros become luma 16, which is black. The bars at the sides depend on the caller passing a
    // row that was zeroed once; later calls write the same middle columns.
    if (y < top_ || y >= top_ + rows_.size()) return void(std::ranges::fill(row, 0));
    const Tap tap = rows_[y - top_];
    const uint8_t *upper = row_of(frame_, tap.first), *lower = row_of(frame_, tap.second);
    // The two weights add up to 256, so a blended sum is at most 255 * 256 = 65280 and fits
    // uint16_t.
    const uint16_t lower_weight = tap.weight, upper_weight = 256 - tap.weight;
    blended.resize(size_t{frame_.size.width} * 4);
    uint16_t* __restrict sums = blended.data();
    for (size_t at = 0, end = blended.size(); at < end; ++at)
      sums[at] = upper[at] * upper_weight + lower[at] * lower_weight;

    uint8_t* __restrict to = &row[left_ * 4];
    // The second blend brings the scale to 65536, and 32768 is half of that for rounding.
    for (const auto [first, second, weight] : columns_)
      for (size_t channel = 0; channel < 4; ++channel)
        *to++ = (sums[4 * first + channel] * (256 - weight) + sums[4 * second + channel] * weight + 32768) >> 16;
  }

 private:
  const CapturedFrame& frame_;
  std::vector<Tap> columns_, rows_;
  size_t left_, top_;
};

}

void convert_frame(const CapturedFrame& frame, Size size, Chroma chroma, std::span<uint8_t> yuv) {
  const size_t width = size.width, pixels = width * size.height;
  assert(size.width % 2 == 0 && size.height % 2 == 0 && yuv.size() == pixels * 3 / 2);
  const auto write_two_rows = [&](size_t y, const uint8_t* upper, const uint8_t* lower) {
    write_luma(upper, width, &yuv[y * width]);
    write_luma(lower, width, &yuv[(y + 1) * width]);
    // The chroma follows the luma, one row of it for two rows of the picture. An NV12 row has
    // width bytes of pairs; an I420 row has half as many, and v begins a quarter of the pixels
    // after u.
    uint8_t* u = &yuv[pixels + y / 2 * (chroma == Chroma::Nv12 ? width : width / 2)];
    if (chroma == Chroma::Nv12)
      write_chroma<2>(upper, lower, width, u, u + 1);
    else
      write_chroma<1>(upper, lower, width, u, u + pixels / 4);
  };

  if (size == frame.size)
    return video::for_rows(size.width, size.height, [&](uint32_t first, uint32_t end) {
      // Takes rows in pairs, so a range has to begin and end on an even row. Otherwise two ranges
      // would write the same rows.
      for (size_t y = first; y < end; y += 2) write_two_rows(y, row_of(frame, y), row_of(frame, y + 1));
    });

  const Scaler scaler(frame, size);
  video::for_rows(size.width, size.height, [&](uint32_t first, uint32_t end) {
    // Each range has its own zeroed rows, so ranges can run side by side.
    std::vector<uint8_t> upper(width * 4), lower(width * 4);
    std::vector<uint16_t> blended;
    for (size_t y = first; y < end; y += 2) {
      scaler.sample_scaled_row(y, upper, blended);
      scaler.sample_scaled_row(y + 1, lower, blended);
      write_two_rows(y, upper.data(), lower.data());
    }
  });
}

Size no_wider_than(uint32_t most_width, Size size) {
  if (size.width <= most_width) return size;
  // Keeps the shape, with the height rounded and at least 1. 1920x1080 at most 1280 wide becomes
  // 1280x720.
  return {most_width, std::max((size.height * most_width + size.width / 2) / size.width, 1u)};
}

void scale_bgra_to_rgba(const CapturedFrame& frame, Size size, std::span<uint8_t> rgba) {
  assert(rgba.size() == size_t{size.width} * size.height * 4);
  // Picks two source pixels an axis, the first of the block and the one at its middle. From 8 to
  // 2, the pairs are 0 and 2, then 4 and 6. Below a factor of 2 both are the same pixel. The
  // weight isn't read here, since average() counts all four alike.
  const auto taps = [](uint32_t source_length, uint32_t length) {
    std::vector<Tap> taps(length);
    for (size_t at = 0; at < length; ++at) {
      const uint32_t first = at * source_length / length;
      taps[at] = {first, std::min(first + source_length / length / 2, source_length - 1), 128};
    }
    return taps;
  };
  const auto columns = taps(frame.size.width, size.width), rows = taps(frame.size.height, size.height);
  video::for_rows(size.width, size.height, [&](uint32_t first, uint32_t end) {
    uint8_t* to = &rgba[size_t{first} * size.width * 4];
    for (size_t y = first; y < end; ++y) {
      const uint8_t *upper = row_of(frame, rows[y].first), *lower = row_of(frame, rows[y].second);
      for (const Tap& x : columns) {
        const uint32_t mean = average(pixel_at(upper, x.first), pixel_at(upper, x.second), pixel_at(lower, x.first),
                                      pixel_at(lower, x.second));
        // Red and blue change places and the top byte is made opaque: 0x00112233 becomes
        // 0xFF332211.
        const uint32_t pixel = mean >> 16 | (mean & 0xFF00) | (mean & 0xFF) << 16 | 0xFF00'0000;
        std::memcpy(to, &pixel, 4);
        to += 4;
      }
    }
  });
}

}
