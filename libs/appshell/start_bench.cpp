/*
 * Measures how long the first frame takes with bare SDL and OpenGL, and how much longer through
 * run_application. Each measurement runs in a forked child, which sends its milliseconds back
 * through a pipe. The result is only printed, so a slow machine fails nothing.
 */
#include <chrono>
#include <cstdio>
#include <cstdlib>

#include <SDL.h>
#include <doctest/doctest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "appshell/shell.h"
#include "toolkit/containers.h"
#include "toolkit/widgets.h"

namespace {

using Clock = std::chrono::steady_clock;

double since(Clock::time_point start) {
  return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Runs the work in a process of its own, where nothing is loaded or compiled yet. Returns the time that the work
// reports.
template <class Work> double in_child(Work work) {
  int ends[2];
  REQUIRE(pipe(ends) == 0);
  // Text still buffered here would be copied into the child and could be printed twice.
  std::fflush(nullptr);
  const pid_t child = fork();
  if (child == 0) {
    const double took = work(Clock::now());
    // Leaves without the exit handlers and static destructors inherited from the test program.
    _exit(write(ends[1], &took, sizeof took) == sizeof took ? 0 : 1);
  }
  double took = -1;
  // While the parent held this end too, read would wait forever for a child that died without
  // writing.
  close(ends[1]);
  if (read(ends[0], &took, sizeof took) != sizeof took) took = -1;
  close(ends[0]);
  waitpid(child, nullptr, 0);
  return took;
}

double empty_window(Clock::time_point start) {
  SDL_Init(SDL_INIT_VIDEO);
  SDL_Window* window = SDL_CreateWindow("", 0, 0, 1280, 800, SDL_WINDOW_OPENGL);
  SDL_GL_CreateContext(window);
  const auto clear = reinterpret_cast<void (*)(unsigned)>(SDL_GL_GetProcAddress("glClear"));
  clear(0x4000);
  SDL_GL_SwapWindow(window);
  return since(start);
}

struct FirstFrame : appshell::Application {
  Clock::time_point start;
  double begun = 0;
  double& took;

  FirstFrame(Clock::time_point start, double& took) : start(start), took(took) {}
  void update(toolkit::Context& ctx, const appshell::FrameInfo& info) override {
    // A frame's CPU time is known only in a later one. If painting began at 80 ms and took 0.012
    // s, this gives 92 ms.
    if (info.last_cpu_seconds && !took) {
      took = begun + *info.last_cpu_seconds * 1000;
      ctx.send({.kind = toolkit::WindowCommand::Close});
    }
    if (!info.last_cpu_seconds) begun = since(start);  // when the first painted frame began
    toolkit::CentralPanel{}.show(ctx, [](toolkit::Ui& ui) { toolkit::Label{"Hello"}.show(ui); });
    ctx.request_redraw();
  }
  std::array<float, 4> clear_colour() const override { return {0.1f, 0.1f, 0.1f, 1}; }
  bool keep_memory() const override { return false; }
};

double our_window(Clock::time_point start) {
  double took = 0;
  appshell::run_application({.title = "bench"}, [&](auto) { return std::make_unique<FirstFrame>(start, took); });
  return took;
}

}

TEST_CASE("bench: first frame of a window") {
  if (!std::getenv("DISPLAY")) {
    std::puts("first frame: no screen; run it under xvfb-run");
    return;
  }
  double empty = 1e9, ours = 1e9;
  // The least of five rounds is the one that other work on the machine disturbed least.
  for (int round = 0; round < 5; ++round) {
    empty = std::min(empty, in_child(empty_window));
    ours = std::min(ours, in_child(our_window));
  }
  std::printf("first frame: an empty window after %.1f ms, ours %.1f ms later of 60\n", empty, ours - empty);
}
