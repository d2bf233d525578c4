#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include <doctest/doctest.h>

#include "base/carried.h"
#include "imaging/encode.h"
#include "media/decoding/helper.h"
#include "media/video/animation_decode.h"

extern "C" const base::CarriedFile carried_demo_animation_0_mp4, carried_demo_animation_0_gif;

using namespace decoding;

namespace {

imaging::Picture picture(uint32_t width, uint32_t height) {
  imaging::Picture made{width, height};
  for (size_t i = 0; i < made.rgba.size(); ++i) made.rgba[i] = i % 4 == 3 ? 255 : uint8_t((i * i) >> 12);
  return made;
}

template <class Work> double median(int rounds, Work work) {
  std::vector<double> times;
  for (int i = 0; i < rounds; ++i) {
    const auto start = std::chrono::steady_clock::now();
    work();
    times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
  }
  std::ranges::nth_element(times, times.begin() + rounds / 2);
  return times[size_t(rounds) / 2];
}

}

TEST_CASE("bench: pictures decoded here and in the helper process") {
  constexpr size_t MOST_PIXELS = 1 << 24;
  const std::string avatar = imaging::encode_png(picture(128, 128)).value();
  const std::string photo = imaging::encode_jpeg(picture(1600, 1200), 85).value();
  std::printf("first picture, with the helper's start: %.2f ms\n", median(20, [&] {
                Helper helper;
                CHECK(helper.image(avatar, MOST_PIXELS, true));
              }));
  Helper helper;
  const auto tell = [](const char* what, double here, double there) {
    std::printf("%-28s %7.2f ms here, %7.2f ms there\n", what, here, there);
  };
  tell("avatar of 128 x 128", median(200, [&] { CHECK(net_images::decode_image(avatar, MOST_PIXELS, true)); }),
       median(200, [&] { CHECK(helper.image(avatar, MOST_PIXELS, true)); }));
  const std::string padded = avatar + std::string(8 << 20, '\0');
  tell("the same in a file of 8 MB", median(40, [&] { CHECK(net_images::decode_image(padded, MOST_PIXELS, true)); }),
       median(40, [&] { CHECK(helper.image(padded, MOST_PIXELS, true)); }));
  tell("photo of 1600 x 1200", median(40, [&] { CHECK(net_images::decode_image(photo, MOST_PIXELS)); }),
       median(40, [&] { CHECK(helper.image(photo, MOST_PIXELS, false)); }));
  for (const auto* file : {&carried_demo_animation_0_gif, &carried_demo_animation_0_mp4})
    tell(file == &carried_demo_animation_0_gif ? "GIF" : "video",
         median(10, [&] { CHECK(video::decode_animation("x", file->text())); }),
         median(10, [&] { CHECK(helper.animation("x", file->text())); }));
}
