#include <cstdlib>
#include <thread>

#include <SDL.h>
#include <doctest/doctest.h>

#include "appshell/shell.h"

using namespace toolkit;

namespace {

struct Recorder {
  std::vector<std::string> calls;
  int frames = 0;
  std::function<void(Context&, Recorder&)> frame;
};

struct Recorded : appshell::Application {
  Recorder& recorder;
  explicit Recorded(Recorder& recorder) : recorder(recorder) {}
  void update(Context& ctx, const appshell::FrameInfo&) override {
    ++recorder.frames;
    recorder.frame(ctx, recorder);
  }
  void save() override { recorder.calls.push_back("save"); }
  void on_exit() override { recorder.calls.push_back("exit"); }
  std::array<float, 4> clear_colour() const override { return {0, 0, 0, 1}; }
  bool keep_memory() const override { return false; }
};

// On SDL's screen that nobody sees.
std::optional<std::string> run(Recorder& recorder) {
  setenv("SDL_VIDEODRIVER", "offscreen", 1);
  return appshell::run_application({.title = "test", .size = {64, 48}},
                                   [&](auto) { return std::make_unique<Recorded>(recorder); });
}

}

TEST_CASE("shell: sleeps until another thread asks for a frame") {
  Recorder recorder;
  std::jthread other;
  recorder.frame = [&](Context& ctx, Recorder& r) {
    if (r.frames == 1)
      other = std::jthread([ctx] {
        std::this_thread::sleep_for(std::chrono::milliseconds(150));
        ctx.request_redraw();
      });
    if (ctx.input().time > 0.14) ctx.send({.kind = WindowCommand::Close});
  };
  CHECK_FALSE(run(recorder));
  CHECK(recorder.frames < 8);
  CHECK(recorder.calls == std::vector<std::string>{"save", "exit"});
}

TEST_CASE("shell: the interface may refuse to close, once") {
  Recorder recorder;
  int refused = 0;
  recorder.frame = [&](Context& ctx, Recorder&) {
    if (!ctx.input().window.close_requested) return ctx.send({.kind = WindowCommand::Close});
    if (refused++) return;
    ctx.send({.kind = WindowCommand::CancelClose});
    ctx.request_redraw();
  };
  CHECK_FALSE(run(recorder));
  CHECK(refused == 2);
}
