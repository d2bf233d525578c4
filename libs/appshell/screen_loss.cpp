#include "appshell/screen_loss.h"

#include <chrono>
#include <cstdlib>
#include <thread>
#include <utility>

#include <X11/Xlib.h>

#include "base/end_program.h"
#include "base/log.h"

namespace appshell {
namespace {

thread_local bool runs_window = false;
std::function<void()> steps;

// Runs no destructors, since they would talk to the X server.
int on_screen_lost(Display*) {
  constexpr std::chrono::seconds FOR_LAST_STEPS{5};
  if (!runs_window) {
    std::this_thread::sleep_for(FOR_LAST_STEPS);
  } else if (const auto last_steps = std::exchange(steps, {})) {
    log::info("appshell", "the X server is gone");
    last_steps();
  }
  base::end_program(EXIT_FAILURE);
}

}

void before_screen_is_lost(std::function<void()> last_steps) {
  runs_window = true;
  steps = std::move(last_steps);
  XSetIOErrorHandler(on_screen_lost);
}

}
