#include <doctest/doctest.h>

#include "voice/video/bitrate.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;

TEST_CASE("bit rate: follows pixels and frames a second, within limits") {
  const VideoFormat formats[] = {{320, 240, 30, 1'000'000},    {320, 240, 15, 700'000},
                                 {640, 480, 30, 1'873'536},    {1280, 720, 30, 4'000'000},
                                 {1280, 720, 90, 8'000'000},   {1280, 720, 120, 10'000'000},
                                 {1600, 900, 30, 5'350'000},   {1920, 1080, 60, 10'500'000},
                                 {3840, 2160, 60, 20'000'000}, {7680, 4320, 30, 14'000'000}};
  for (const VideoFormat& format : formats)
    CHECK(target_bitrate(format.width, format.height, format.frames_per_second) == format.max_bitrate);
}

TEST_CASE("bit rate: falls with loss and estimates, and climbs when reports are good") {
  struct Second {
    std::optional<uint8_t> loss;
    std::optional<uint32_t> remb;
    uint32_t rate;
  };
  const Second seconds[] = {{20, {}, 2'000'000},        {5, {}, 2'000'000},  // too soon after the cut
                            {5, {}, 2'100'000},         {12, {}, 2'100'000},     {{}, {}, 2'100'000},
                            {{}, 5'000'000, 2'205'000}, {0, 1'000'000, 800'000},  // an estimate holds for 5 s
                            {0, {}, 800'000},           {0, {}, 800'000},        {0, {}, 800'000},
                            {0, {}, 800'000},           {0, {}, 840'000},        {255, 0, 250'000}};
  Time now{1h};
  BitrateController controller(2'500'000, now);
  for (const Second& second : seconds) {
    if (second.loss) controller.note_loss(*second.loss);
    if (second.remb) controller.note_estimate(*second.remb);
    const bool changes = second.rate != controller.current();
    CHECK_FALSE(controller.update(now + 999ms));
    CHECK(controller.update(now += 1s) == changes);
    CHECK(controller.current() == second.rate);
  }
}

}
}
