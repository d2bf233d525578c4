/*
 * Tests the marker search on hand-made pixels and the whole check on a test client with a made-up
 * answer. The fixture keeps its preferences between two runs, while each run makes a new
 * FrameCheck, so a second run acts like the next start of the program with the same driver.
 */
#include <atomic>
#include <ostream>
#include <thread>

#include <doctest/doctest.h>

#include "local/prefs/appearance.h"
#include "main/diagnostics/frame_check.h"
#include "testing/client.h"

namespace {

using namespace diagnostics;

std::vector<uint32_t> corner_with(Offset at, int width = 8, int gap = 0) {
  std::vector<uint32_t> corner(CORNER_WIDTH * CORNER_HEIGHT, 0x202020);
  for (int y = at.down; y < at.down + 6; ++y) {
    const auto row = corner.begin() + y * CORNER_WIDTH + at.right;
    // Slightly off the pure colours, to use the margins of the comparison. The grey background
    // fails on the bright channels.
    std::fill_n(row, width, 0xF010F0);
    std::fill_n(row + width + gap, 8, 0x10F010);
  }
  return corner;
}

struct Checked {
  testing::Client client;
  prefs::Appearance& appearance = client.app.state<prefs::Appearance>();

  // Returns how often the window was read in half a minute.
  int run(std::optional<Offset> answer) {
    // Counted on the search threads and read here.
    std::atomic<int> searches = 0;
    FrameCheck check(client.app, "driver", [&] { return ++searches, answer; });
    for (int seconds = 0; seconds < 30; ++seconds) {
      client.screen.advance(1);
      // The answer comes from another thread, so frames are repeated until one paints no markers,
      // which means that the attempt is over or none was due.
      for (bool paints_markers = true; paints_markers; std::this_thread::yield())
        paints_markers =
            !client.screen.frame([&](toolkit::Context& ctx) { check.step(client.app, ctx); }).shapes.empty();
    }
    return searches;
  }
};

}

TEST_CASE("frame check: the markers are found where they are, and nothing else is taken for them") {
  CHECK(find_markers(corner_with({0, 0})) == Offset{0, 0});
  CHECK(find_markers(corner_with({8, 31})) == Offset{8, 31});
  // Five columns are fewer than the six that blur may leave.
  CHECK_FALSE(find_markers(corner_with({0, 0}, 5)));
  // Magenta ends at column 7 and green starts at 11: a difference of 4, one too many.
  CHECK_FALSE(find_markers(corner_with({0, 0}, 8, 3)));
  CHECK_FALSE(find_markers(std::vector<uint32_t>(CORNER_WIDTH * CORNER_HEIGHT)));
}

TEST_CASE_FIXTURE(Checked, "frame check: a driver is tried until it has passed or the window has the system's frame") {
  SUBCASE("in place") {
    CHECK(run(Offset{1, -1}) == 1);
    CHECK_FALSE(appearance.windows_title_bar);
    // The first run saved the driver's name, so nothing is due.
    CHECK(run({}) == 0);
  }
  SUBCASE("out of place") {
    // Two pixels are too many: one search finds that, and one follows under the new title bar.
    CHECK(run(Offset{2, 0}) == 2);
    CHECK(appearance.windows_title_bar == true);
    CHECK(run({}) == 0);
  }
  SUBCASE("not seen") {
    CHECK(run({}) == 3);
    // Three failed attempts save nothing, so the next start tries again.
    CHECK(run({}) == 3);
  }
}
