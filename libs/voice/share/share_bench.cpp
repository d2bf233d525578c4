#include <chrono>
#include <thread>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "platform/capture/testing/x11_desktop.h"
#include "voice/share/sources.h"

using namespace voice;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

TEST_CASE("bench: share, frames a second of a 1080p display on which a quarter keeps changing") {
  constexpr auto WARM_UP = 1s, LENGTH = 3s;
  capture::testing::X11Desktop desktop({1920, 1080});
  const uint32_t window = desktop.open_window("Film", {100, 100, {960, 540}}, 0);
  Controls controls;
  const auto sources = share::system_sources(controls);
  const auto display = share::parse_source_id(sources->share_sources().value().at(0).id).value();

  for (const auto [height, rate] : {std::pair{720u, 30u}, {1080u, 30u}, {1080u, 60u}}) {
    const auto capture = sources->open_share(display, {.height = height, .frames_per_second = rate}, {}).value();
    capture.video->set_sending(true);
    int frames = 0;
    uint8_t grey = 0;
    for (const auto end = Clock::now() + WARM_UP + LENGTH; Clock::now() < end; std::this_thread::sleep_for(8ms)) {
      desktop.paint(window, ++grey * 0x010101);
      capture.preview();
      while (capture.video->take().value()) frames += Clock::now() > end - LENGTH;
    }
    fmt::print("share {}p{}: {:.1f} frames a second, {} dropped\n", height, rate, double(frames) / LENGTH.count(),
               capture.video->counters().dropped_frames.load());
  }
}
