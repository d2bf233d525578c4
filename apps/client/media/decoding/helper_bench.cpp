#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include <doctest/doctest.h>

#include "base/carried.h"
#include "imaging/encode.h"
#include "media/decoding/call_video.h"
#include "media/decoding/helper.h"
#include "media/video/animation_decode.h"
#include "voice/testing/clip.h"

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

TEST_CASE("bench: a call's video decoded here and in a process of its own") {
  const auto nothing = [](const voice::video::DecodedPicture&) { return Result<void>(); };
  for (const auto [width, height] : {std::pair{1280u, 720u}, {1920u, 1080u}}) {
    const auto time = [&](const voice::video::OpenDecoder& open) {
      voice::testing::Clip clip(width, height, 30);
      clip.set_sending(true);
      std::chrono::steady_clock::time_point now{std::chrono::hours(1)};
      const auto next = [&] {
        clip.film(now += std::chrono::milliseconds(34));
        return clip.take().value().value().annex_b;
      };
      std::vector<std::string> frames;
      while (frames.size() < 100) frames.push_back(next());
      const auto decoder = open({});
      size_t at = 0;
      return median(100, [&] { CHECK(decoder->decode(frames[at++], nothing)); });
    };
    std::printf("a frame of %u x %u: %.2f ms here, %.2f ms there\n", width, height,
                time(voice::video::open_software_decoder), time(open_call_video));
  }
  voice::testing::Clip clip(320, 180);
  clip.set_sending(true);
  clip.film(std::chrono::steady_clock::time_point(std::chrono::hours(1)));
  const std::string first = clip.take().value().value().annex_b;
  std::printf("first picture, with the process's start: %.2f ms\n",
              median(20, [&] { CHECK(open_call_video({})->decode(first, nothing)); }));
}
