#include <doctest/doctest.h>
#include <fmt/format.h>

#include "voice/testing/camera_pair.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;
using Milliseconds = std::chrono::duration<double, std::milli>;

// On a made clock, where coding takes no time: the delays are those of pacer, network and waiting for lost packets.
TEST_CASE("bench: video of 720p30 under loss") {
  constexpr auto SPAN = 30s;
  constexpr auto ONE_WAY = 15ms;
  for (const auto [loss, seed] : {std::pair{0., 1}, {0.05, 1}, {0.05, 2}, {0.05, 3}, {0.2, 1}, {0.2, 2}, {0.2, 3}}) {
    testing::CameraPair pair(std::make_shared<testing::Clip>(1280, 720, 30));
    pair.a.set_weather({.loss = loss, .delay = ONE_WAY, .seed = uint64_t(seed)});
    pair.b.set_weather({.delay = ONE_WAY});
    pair.film(1s);
    Time last = pair.now();
    const uint64_t bytes_before = pair.clip->counters().bytes;
    const auto seen = pair.film(SPAN);
    const double megabits = (pair.clip->counters().bytes - bytes_before) * 8e-6 / SPAN.count();

    Milliseconds longest_freeze{};
    std::vector<Milliseconds> delays;
    for (const auto& [number, at] : seen) {
      longest_freeze = std::max<Milliseconds>(longest_freeze, at - std::exchange(last, at));
      delays.push_back(at - pair.clip->filmed_at(number) - ONE_WAY);
    }
    longest_freeze = std::max<Milliseconds>(longest_freeze, pair.now() - last);
    std::ranges::sort(delays);
    if (delays.empty()) delays.emplace_back();

    pair.a.set_weather({.delay = ONE_WAY});
    const Time calm = pair.now();
    const auto afterwards = pair.film(3s);
    const auto fresh =
        std::ranges::find_if(afterwards, [&](auto picture) { return pair.clip->filmed_at(picture.number) >= calm; });
    REQUIRE(fresh != afterwards.end());
    fmt::print(
        "720p30 at {:2.0f} % loss, {:.1f} Mbit/s: {:4.1f} frames a second, longest freeze {:.0f} ms, delay {:.0f} ms "
        "(95 %: {:.0f}), moving {:.0f} ms after the loss\n",
        100 * loss, megabits, double(seen.size()) / SPAN.count(), longest_freeze.count(),
        delays[delays.size() / 2].count(), delays[delays.size() * 95 / 100].count(),
        Milliseconds(fresh->at - calm).count());
  }
}

TEST_CASE("bench: video is encoded, decoded and turned into RGBA") {
  constexpr int FRAMES = 120;
  for (const auto [width, height] : {std::pair{1280u, 720u}, {1920u, 1080u}}) {
    auto encoder = share::SoftwareEncoder::open({width, height, 30}, target_bitrate(width, height, 30)).value();
    const auto decoder = open_software_decoder();
    std::vector<uint8_t> rgba(width * height * 4);
    Milliseconds encoding{}, decoding{}, converting{};
    const auto timed = [](Milliseconds& sum, const auto& work) {
      const Time start = Time::clock::now();
      auto result = work();
      sum += Time::clock::now() - start;
      return result;
    };
    const auto convert = [&](const DecodedPicture& picture) {
      return timed(converting, [&] { return convert_picture_to_rgba(picture, width, height, rgba); });
    };
    for (int number = 1; number <= FRAMES; ++number) {
      const auto i420 = testing::Clip::draw_i420(width, height, number);
      const std::string frame = timed(encoding, [&] { return encoder.encode(i420, false); })->annex_b;
      if (!frame.empty()) REQUIRE(timed(decoding, [&] { return decoder->decode(frame, convert); }));
    }
    fmt::print("{}p: encode {:.1f} ms, decode {:.1f} ms, RGBA {:.2f} ms\n", height, encoding.count() / FRAMES,
               (decoding - converting).count() / FRAMES, converting.count() / FRAMES);
  }
}

}
}
