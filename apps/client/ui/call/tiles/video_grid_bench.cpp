/*
 * Measures the processor time a call with nine cameras costs per frame, by drawing 300 frames for
 * each of three cases and printing median, 95th percentile and texture uploads. The first two
 * differ only in whether the pictures change, which shows the cost of new ones.
 */
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <vector>

#include <doctest/doctest.h>

#include "main/frame_steps.h"
#include "ui/call/staged_call_test.h"
#include "ui/call/tiles/video_grid.h"

namespace ui::call {
namespace {

double thread_ms() {
  timespec time{};
  // Counts only the time this thread is running, so waiting and the work of other threads are left
  // out.
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

}

TEST_CASE_FIXTURE(StagedCall, "bench: call with nine cameras at 720p") {
  for (int i = 0; i < 9; ++i) {
    const std::string name = fmt::format("guest{}", i);
    discord::testing::add_resident(server.world, name, name);
    seat(name, json::object({{"self_video", true}}));
    cameras->pictures[id(name).value] = ramp_picture(1280, 720, uint8_t(20 * i));
  }
  enter();
  const auto frames = [&](const char* what, bool pictures_change, FunctionRef<void(Context&)> draw) {
    std::vector<double> times;
    size_t uploads = 0;
    for (int i = 0; i < 300; ++i) {
      // The flag adds 1 or 0, so a higher number marks a new picture. This happens before the
      // clock is read.
      for (auto& [user, picture] : cameras->pictures) picture.number += pictures_change;
      const double start = thread_ms();
      const FrameOutput& output = ana.screen.frame(draw);
      ana.screen.ctx().tessellate(output);
      times.push_back(thread_ms() - start);
      // Kept from the last frame only, when the first uploads are long past.
      uploads = output.textures.uploads.size();
    }
    std::ranges::sort(times);
    // Of 300 sorted times these are the entries 150 and 285.
    std::printf("%-44s median %.3f ms, 95%% %.3f ms, %zu uploads a frame\n", what, times[times.size() / 2],
                times[times.size() * 95 / 100], uploads);
  };
  const auto whole_window = [&](Context& ctx) { client::run_frame(ana.app, ctx); };
  frames("whole window, beside the uploads", false, whole_window);
  frames("whole window, nine new pictures a frame", true, whole_window);
  // In 220 x 220 the layout falls back to one scrolled column of tiles 200 wide, so most cameras
  // are out of sight.
  frames("a list that shows one of the cameras", true, [&](Context& ctx) {
    CentralPanel{}.show(ctx,
                        [&](Ui& ui) { draw_video_grid(ana.app, ui, palette::current(), {{}, {220, 220}}, channel); });
  });
}

}
