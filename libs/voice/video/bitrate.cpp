#include "voice/video/bitrate.h"

#include <algorithm>
#include <utility>

namespace voice::video {
namespace {

using namespace std::chrono_literals;

struct Point {
  uint64_t pixels, bitrate;
};
constexpr Point CURVE[] = {{0, 0},
                           {854 * 480, 2'500'000},
                           {1280 * 720, 4'000'000},
                           {1920 * 1080, 7'000'000},
                           {2560 * 1440, 10'000'000},
                           {3840 * 2160, 14'000'000}};

uint64_t bitrate_at_30(uint64_t pixels) {
  Point low = CURVE[0];
  for (const Point high : CURVE) {
    if (pixels < high.pixels)
      return low.bitrate + (pixels - low.pixels) * (high.bitrate - low.bitrate) / (high.pixels - low.pixels);
    low = high;
  }
  return low.bitrate;
}

uint64_t tenths_for(uint32_t frames_per_second) {
  if (frames_per_second <= 15) return 7;
  if (frames_per_second <= 30) return 10;
  if (frames_per_second <= 60) return 15;
  return frames_per_second <= 90 ? 20 : 25;
}

}

uint32_t target_bitrate(uint32_t width, uint32_t height, uint32_t frames_per_second) {
  const uint64_t base = std::max<uint64_t>(bitrate_at_30(uint64_t{width} * height), 1'000'000);
  return std::min<uint64_t>(base * tenths_for(frames_per_second) / 10, 20'000'000);
}

void BitrateController::note_loss(uint8_t fraction) {
  worst_loss_ = std::max(worst_loss_.value_or(0), fraction);
}

void BitrateController::note_estimate(uint32_t remb) {
  const uint32_t limit = uint64_t{remb} * 4 / 5;
  lowest_limit_ = std::min(lowest_limit_.value_or(limit), limit);
}

bool BitrateController::update(Time now) {
  constexpr uint8_t HEAVY_LOSS = 13, SOME_LOSS = 6;  // 5 % and 2 %
  if (now - updated_at_ < 1s) return false;
  updated_at_ = now;
  const auto loss = std::exchange(worst_loss_, {});
  const auto limit = std::exchange(lowest_limit_, {});
  if (limit) {
    limit_ = *limit;
    limit_ends_at_ = now + 5s;
  }

  const uint32_t floor = std::min(most_, LEAST_BITRATE);
  const uint32_t ceiling = now < limit_ends_at_ ? std::clamp(limit_, floor, most_) : most_;
  const bool is_clear = loss ? *loss < SOME_LOSS : limit.has_value();
  uint32_t rate = std::min(current_, ceiling);
  if (loss >= HEAVY_LOSS) {
    cut_at_ = now;
    rate = uint64_t{rate} * 4 / 5;
  } else if (ceiling < current_) {
    cut_at_ = now;
  } else if (is_clear && now - cut_at_ >= 2s) {
    rate += std::max(25'000u, rate / 20);
  }
  rate = std::clamp(rate, floor, ceiling);
  return std::exchange(current_, rate) != rate;
}

}
