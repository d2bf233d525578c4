/*
 * Runs the shell's loop and checks when it paints, sleeps, saves and ends. Each test puts a lambda
 * into a Recorder; update counts the frame and then runs the lambda, which sends window commands
 * or asks for redraws. Once run returns, the test looks at what was recorded. Where a window
 * opens, the lambda itself has to bring about the end, or run would not return.
 */
#include <atomic>
#include <cstdlib>
#include <thread>

#include <SDL.h>
#include <doctest/doctest.h>

#include "appshell/shell.h"
#include "toolkit/movement.h"

using namespace toolkit;

namespace {

struct Recorder {
  std::vector<std::string> calls;
  int frames = 0;
  std::vector<drawcore::RgbaImage> screenshots;
  std::function<void(Context&, Recorder&)> frame;
};

struct Recorded : appshell::Application {
  // A reference, because the application is given away as a unique_ptr while the test still needs
  // the results afterwards.
  Recorder& recorder;
  explicit Recorded(Recorder& recorder) : recorder(recorder) {}
  void update(Context& ctx, const appshell::FrameInfo&) override {
    ++recorder.frames;
    recorder.frame(ctx, recorder);
  }
  void save() override { recorder.calls.push_back("save"); }
  void on_exit() override { recorder.calls.push_back("exit"); }
  void on_screenshot(drawcore::RgbaImage image) override { recorder.screenshots.push_back(std::move(image)); }
  std::array<float, 4> clear_colour() const override { return {0, 0, 0, 1}; }
  bool keep_memory() const override { return false; }
};

// Runs on SDL's invisible screen.
std::optional<std::string> run(Recorder& recorder, const char* driver = "offscreen") {
  // Overwrites what the user or an earlier test has set. With the variable set, the window code
  // tries this driver alone, not x11 and then wayland.
  setenv("SDL_VIDEODRIVER", driver, 1);
  return appshell::run_application({.title = "test", .size = {64, 48}},
                                   [&](auto) { return std::make_unique<Recorded>(recorder); });
}

}

TEST_CASE("shell: sleeps until another thread asks for a frame") {
  Recorder recorder;
  std::atomic<bool> asked = false;
  std::jthread other;
  recorder.frame = [&](Context& ctx, Recorder& r) {
    if (r.frames == 2)
      other = std::jthread([ctx, &asked] {
        // At 60 frames a second, a loop that didn't sleep would paint about 9 frames in this time,
        // past the limit of 8 below.
        std::this_thread::sleep_for(std::chrono::milliseconds(150));
        // Set before the request, so that the frame it causes sees it and closes.
        asked = true;
        ctx.request_redraw();
      });
    if (asked) ctx.send({.kind = WindowCommand::Close});
  };
  CHECK_FALSE(run(recorder));
  CHECK(recorder.frames < 8);
  CHECK(recorder.calls == std::vector<std::string>{"save", "exit"});
}

TEST_CASE("shell: what moves goes on without frames, and may ask for one") {
  Recorder recorder;
  int steps = 0;
  recorder.frame = [&](Context& ctx, Recorder&) {
    if (steps >= 12) return ctx.send({.kind = WindowCommand::Close});
    keep_moving(ctx, 0, [&](Context& ctx, double time) {
      // The first 11 steps ask for no frame. If each step needed one, 12 steps would take more
      // than the 10 frames checked below.
      if (++steps == 12) ctx.request_redraw();
      return time + 0.001;
    });
  };
  CHECK_FALSE(run(recorder));
  CHECK(recorder.frames < 10);
}

TEST_CASE("shell: the frame before the window has its size, and what it asks of the window is done") {
  Recorder recorder;
  std::vector<Vec2> sizes;
  std::string title;
  recorder.frame = [&](Context& ctx, Recorder& r) {
    sizes.push_back(ctx.input().screen_rect.size());
    // Overwritten in each frame, so the check sees what the last one read, after the first had
    // asked for "early".
    title = ctx.input().window.title;
    ctx.send(r.frames == 1 ? WindowCommand{.kind = WindowCommand::Title, .text = "early"}
                           : WindowCommand{.kind = WindowCommand::Close});
  };
  CHECK_FALSE(run(recorder));
  CHECK(sizes[0] == sizes[1]);
  CHECK(title == "early");
}

TEST_CASE("shell: the desktop may turn off its screen while the window is open") {
  Recorder recorder;
  bool may_turn_off = false;
  recorder.frame = [&](Context& ctx, Recorder&) {
    may_turn_off = SDL_IsScreenSaverEnabled();
    ctx.send({.kind = WindowCommand::Close});
  };
  CHECK_FALSE(run(recorder));
  CHECK(may_turn_off);
}

TEST_CASE("shell: a screenshot shows the frame that asked for it") {
  constexpr drawcore::Colour RED{255, 0, 0, 255};
  Recorder recorder;
  recorder.frame = [&](Context& ctx, Recorder& r) {
    if (r.frames > 1) ctx.send({.kind = WindowCommand::Close});
    // Only the second frame paints the red corner, so a picture of the first or third would fail
    // the check.
    if (r.frames != 2) return;
    ctx.painter({Order::Debug, Id::of("corner")}).rect({{}, {8, 8}}, {}, RED);
    ctx.send({.kind = WindowCommand::Screenshot});
  };
  CHECK_FALSE(run(recorder));
  REQUIRE(recorder.screenshots.size() == 1);
  const drawcore::RgbaImage& image = recorder.screenshots[0];
  // Row 4, column 4, well inside the 8 by 8 square: with a width of 64, pixel 260.
  CHECK(image.pixels.at(4 * image.width + 4) == RED);
}

TEST_CASE("shell: without a screen it says so, and saves nothing") {
  // Does nothing, but must be there: calling an empty std::function throws.
  Recorder recorder{.frame = [](Context&, Recorder&) {}};
  CHECK(run(recorder, "none").value_or("").starts_with("no screen"));
  CHECK(recorder.calls.empty());
}

TEST_CASE("shell: the interface may refuse to close, once") {
  Recorder recorder;
  int refused = 0;
  recorder.frame = [&](Context& ctx, Recorder&) {
    if (!ctx.input().window.close_requested) return ctx.send({.kind = WindowCommand::Close});
    // The first request finds 0 and is cancelled; the second finds 1 and goes through, which
    // leaves 2.
    if (refused++) return;
    ctx.send({.kind = WindowCommand::CancelClose});
    // Brings the next frame, which no longer sees a request and sends Close again.
    ctx.request_redraw();
  };
  CHECK_FALSE(run(recorder));
  CHECK(refused == 2);
}

TEST_CASE("shell: when the screen is gone it ends in order, whatever the interface would rather do") {
  Recorder recorder;
  recorder.frame = [&](Context& ctx, Recorder& r) {
    // Ends the test if the quit event is ignored, since each frame asks for another.
    REQUIRE(r.frames < 10);
    ctx.send({.kind = WindowCommand::CancelClose});
    SDL_Event gone{.type = SDL_QUIT};
    if (r.frames == 2) SDL_PushEvent(&gone);
    ctx.request_redraw();
  };
  CHECK_FALSE(run(recorder));
  CHECK(recorder.calls == std::vector<std::string>{"save", "exit"});
}
