#include "app/memory_trims.h"

#include <vector>

#include "toolkit/context.h"

namespace app {
namespace {

using Clock = std::chrono::steady_clock;

struct Trims {
  std::vector<Clock::time_point> due;
  static constexpr auto lives = Lives::Program;
};

}

void trim_memory_after(App& app, std::chrono::milliseconds delay) {
  app.state<Trims>().due.push_back(Clock::now() + delay);
}

bool take_due_trims(App& app) {
  auto& due = app.state<Trims>().due;
  const auto now = Clock::now();
  const bool was_due = std::erase_if(due, [=](Clock::time_point time) { return time <= now; }) > 0;
  for (const Clock::time_point time : due)
    app.ctx().request_redraw_after(std::chrono::duration<double>(time - now).count());
  return was_due;
}

}
