#include <doctest/doctest.h>

#include "platform/capture/camera_modes.h"

using namespace capture;

TEST_CASE("camera: smooth before sharp, the largest that fits, the first of equals") {
  using enum Layout;
  struct Case {
    std::vector<CameraMode> modes;
    int best;  // -1: none
  };
  for (const auto& [modes, best] :
       std::vector<Case>{{{{Yuy2, {1920, 1080}, 30}, {Yuy2, {640, 480}, 30}, {Yuy2, {1280, 720}, 30}}, 2},
                         {{{Yuy2, {2560, 1440}, 30}, {Yuy2, {1920, 1080}, 30}}, 1},
                         {{{Nv12, {1280, 720}, 24}, {Mjpeg, {1280, 720}, 60}}, 0},
                         {{{Yuy2, {1280, 720}, 10}, {Yuy2, {640, 480}, 30}, {Mjpeg, {1280, 720}, 30}}, 2},
                         {{{Yuy2, {1280, 720}, 15}, {Mjpeg, {1920, 1080}, 30}}, 1},
                         {{{Yuy2, {4096, 2160}, 30}, {Yuy2, {1, 1}, 30}}, -1}}) {
    const auto mode = best_mode(modes, {1280, 720});
    REQUIRE(mode.has_value() == (best >= 0));
    if (mode) CHECK((mode->layout == modes[best].layout && mode->size == modes[best].size));
  }
}

TEST_CASE("camera: the id that preferences hold is FNV-1a") {
  CHECK(camera_id("foobar") == 0x85944171f73967e8);
}
