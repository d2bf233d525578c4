#include "media/thumbhash.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "base/text/encodings.h"

namespace media {

namespace {

constexpr float LONG_SIDE = 32;  // pixels of the picture

// A picture as a few waves for brightness (l), two for colour (p, q) and, if it has any, transparency (a).
struct Waves {
  int across = 0, down = 0;
  float mean = 0;
  std::vector<float> strengths{};
};

class HashReader {
 public:
  explicit HashReader(std::string_view bytes) : bytes_(bytes) {}

  // The number in `bits` bits from the bit `at` on, scaled to 0 to 1.
  float share(size_t at, int bits) const { return float(number(at, bits)) / float((1 << bits) - 1); }
  int number(size_t at, int bits) const {
    int value = 0;
    for (int i = 0; i < bits; ++i)
      value |= ((uint8_t(bytes_[(at + size_t(i)) / 8]) >> ((at + size_t(i)) % 8)) & 1) << i;
    return value;
  }

  void start_waves(size_t byte) { next_ = byte * 2; }
  void read_waves(Waves& waves, float scale) {
    for (int y = 0; y < waves.down; ++y)
      for (int x = y ? 0 : 1; x * waves.down < waves.across * (waves.down - y); ++x, ++next_) {
        failed |= next_ / 2 >= bytes_.size();
        if (failed) return;
        waves.strengths.push_back((float(number(next_ * 4, 4)) / 7.5f - 1) * scale);
      }
  }

  bool failed = false;

 private:
  std::string_view bytes_;
  size_t next_ = 0;  // in halves of bytes
};

using Cosines = std::array<float, 8>;

Cosines cosines(int pixel, int size) {
  Cosines values;
  for (size_t i = 0; i < values.size(); ++i)
    values[i] = std::cos(std::numbers::pi_v<float> / float(size) * (float(pixel) + 0.5f) * float(i));
  return values;
}

float value_at(const Waves& waves, const Cosines& across, const Cosines& down) {
  float value = waves.mean;
  size_t next = 0;
  for (int y = 0; y < waves.down; ++y)
    for (int x = y ? 0 : 1; x * waves.down < waves.across * (waves.down - y); ++x)
      value += waves.strengths[next++] * across[size_t(x)] * down[size_t(y)] * 2;
  return value;
}

uint8_t byte(float share) {
  return uint8_t(std::clamp(share, 0.f, 1.f) * 255);
}

}

std::optional<drawcore::RgbaImage> picture_from_thumbhash(std::string_view base64) {
  const auto bytes = text::from_base64(base64);
  if (!bytes || bytes->size() < 6) return {};
  HashReader hash(*bytes);
  const bool has_alpha = hash.number(23, 1), is_wide = hash.number(39, 1);
  const int short_side = hash.number(24, 3), long_side = has_alpha ? 5 : 7;
  if (short_side == 0) return {};

  Waves l{std::max(3, is_wide ? long_side : short_side), std::max(3, is_wide ? short_side : long_side),
          hash.share(0, 6)};
  Waves p{3, 3, float(hash.number(6, 6)) / 31.5f - 1};
  Waves q{3, 3, float(hash.number(12, 6)) / 31.5f - 1};
  Waves a{5, 5, has_alpha ? hash.share(40, 4) : 1};
  hash.start_waves(has_alpha ? 6 : 5);
  hash.read_waves(l, hash.share(18, 5));
  hash.read_waves(p, hash.share(27, 6) * 1.25f);
  hash.read_waves(q, hash.share(33, 6) * 1.25f);
  if (has_alpha)
    hash.read_waves(a, hash.share(44, 4));
  else
    a.down = 0;
  if (hash.failed) return {};

  const float ratio = is_wide ? float(long_side) / float(short_side) : float(short_side) / float(long_side);
  const int width = int(std::lround(ratio > 1 ? LONG_SIDE : LONG_SIDE * ratio));
  const int height = int(std::lround(ratio > 1 ? LONG_SIDE / ratio : LONG_SIDE));
  std::vector<uint8_t> rgba;
  rgba.reserve(size_t(width * height * 4));
  for (int y = 0; y < height; ++y) {
    const Cosines down = cosines(y, height);
    for (int x = 0; x < width; ++x) {
      const Cosines across = cosines(x, width);
      const float light = value_at(l, across, down);
      const float yellow_blue = value_at(p, across, down), red_green = value_at(q, across, down);
      const float blue = light - 2.f / 3 * yellow_blue;
      const float red = (3 * light - blue + red_green) / 2;
      rgba.insert(rgba.end(), {byte(red), byte(red - red_green), byte(blue), byte(value_at(a, across, down))});
    }
  }
  return drawcore::RgbaImage::from_unmultiplied({uint32_t(width), uint32_t(height)}, rgba);
}

}
