#include <thread>

#include <doctest/doctest.h>

#include "voice/session/track.h"
#include "voice/video/picture_slot.h"
#include "voice/video/rgba.h"
#include "voice/video/row_pool.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;

std::vector<uint8_t> noise(size_t size) {
  std::vector<uint8_t> all(size);
  std::ranges::generate(all, std::mt19937(size));
  return all;
}

// BT.601 as the standard writes it.
std::array<double, 3> colour(double y, double u, double v) {
  const double luma = (y - 16) * 255 / 219, blue = (u - 128) * 255 / 224, red = (v - 128) * 255 / 224;
  return {luma + 1.402 * red, luma - 0.344136 * blue - 0.714136 * red, luma + 1.772 * blue};
}

TEST_CASE("rgba: I420 and NV12 of odd sizes give the standard's colours, also when scaled") {
  constexpr uint32_t WIDTH = 641, HEIGHT = 359;
  const auto y = noise(650 * 358 + 641), u = noise(700 * 179 + 642), v = noise(321 * 180);
  for (const bool is_nv12 : {false, true}) {
    for (const auto [width, height] : {std::pair{WIDTH, HEIGHT}, {427u, 239u}}) {
      const DecodedPicture picture{WIDTH, HEIGHT, {y, 650}, {u, 700}, {v, 321}, is_nv12};
      std::vector<uint8_t> rgba(width * height * 4);
      REQUIRE(convert_picture_to_rgba(picture, width, height, rgba));

      double worst = 0;
      for (size_t at = 0; at < width * height; ++at) {
        const size_t column = at % width * WIDTH / width, row = at / width * HEIGHT / height;
        const uint8_t* luma = &y[row * 650 + column];
        const uint8_t* chroma = &u[row / 2 * 700 + column / 2 * (is_nv12 ? 2 : 1)];
        const auto wanted = colour(width == WIDTH ? *luma : (luma[0] + luma[1] + luma[650] + luma[651] + 2) / 4,
                                   *chroma, is_nv12 ? chroma[1] : v[row / 2 * 321 + column / 2]);
        for (size_t channel = 0; channel < 4; ++channel)
          worst = std::max(
              worst, std::abs(rgba[4 * at + channel] - (channel == 3 ? 255 : std::clamp(wanted[channel], 0., 255.))));
      }
      CHECK(worst < 1);
    }
  }
}

TEST_CASE("rgba: planes that don't hold the picture are refused") {
  const std::vector<uint8_t> plane(16);
  const Plane four{plane, 4}, two{plane, 2};
  CHECK(validate_decoded_picture({4, 4, four, two, two}));
  for (const DecodedPicture& picture : {DecodedPicture{0, 4, four, two, two},
                                        {4, 5, four, two, two},
                                        {4, 4, two, two, two},
                                        {4, 4, four, two, {}},
                                        {4, 4, four, two, {}, true},
                                        {4, 3, {plane, SIZE_MAX / 2 + 1}, two, two}})
    CHECK_FALSE(validate_decoded_picture(picture));
}

TEST_CASE("row pool: every row is done once, for several callers at a time") {
  std::vector<std::vector<int>> done(4, std::vector<int>(721));
  {
    std::vector<std::jthread> callers;
    for (auto& rows : done)
      callers.emplace_back([&rows] {
        for (int round = 0; round < 50; ++round)
          for_rows(1280, 721, [&](uint32_t first, uint32_t end) {
            while (first < end) ++rows.at(first++);
          });
      });
  }
  CHECK(done == std::vector(4, std::vector(721, 50)));
}

TEST_CASE("picture slot: a picture that is held, or the last good one, is never drawn over") {
  int redraws = 0;
  PictureSlot slot([&] { ++redraws; });
  const auto publish = [&](uint8_t grey, Result<void> outcome = {}) {
    return slot.publish(2, 2, [&](std::span<uint8_t> rgba) {
      std::ranges::fill(rgba, grey);
      return outcome;
    });
  };
  CHECK_FALSE(slot.latest());
  CHECK(publish(1));
  const Picture held = slot.latest().value();
  for (const uint8_t grey : {2, 3, 4}) CHECK(publish(grey));
  CHECK_FALSE(publish(5, std::unexpected(base::Error{"no"})));
  CHECK(held.rgba[0] == 1);
  CHECK(slot.latest()->rgba[0] == 4);
  CHECK(slot.latest()->number == 4);
  CHECK(redraws == 4);
}

TEST_CASE("video counters: the rates are those of the last second") {
  VideoCounters counters;
  Time now{1h};
  CHECK(counters.read(now).frames_per_second == 0);
  for (const int frames_a_tenth : {6, 3}) {
    for (int tenth = 0; tenth < 10; ++tenth) {
      counters.frames += frames_a_tenth;
      counters.bytes += 25'000;
      counters.read(now += 100ms);
    }
    CHECK(counters.read(now).frames_per_second == 10 * frames_a_tenth);
    CHECK(counters.read(now).kilobits_per_second == 2000);
  }
}

}
}
