#include "appshell/redraw_clock.h"

#include <algorithm>

#include <SDL_events.h>

namespace appshell {

void RedrawClock::ask(double delay_seconds) {
  using std::chrono::steady_clock;
  constexpr double FOREVER = 1e6;
  if (!(delay_seconds < FOREVER)) return;
  const Time at = steady_clock::now() + std::chrono::duration_cast<steady_clock::duration>(
                                            std::chrono::duration<double>(std::max(delay_seconds, 0.)));
  const std::scoped_lock lock(mutex_);
  if (due_ && *due_ <= at) return;
  due_ = at;
  if (!open_ || std::this_thread::get_id() == loop_) return;
  SDL_Event wake{};
  wake.type = SDL_USEREVENT;
  SDL_PushEvent(&wake);
}

std::optional<RedrawClock::Time> RedrawClock::due() const {
  const std::scoped_lock lock(mutex_);
  return due_;
}

void RedrawClock::frame_begins() {
  const std::scoped_lock lock(mutex_);
  due_.reset();
}

void RedrawClock::open() {
  const std::scoped_lock lock(mutex_);
  open_ = true;
  loop_ = std::this_thread::get_id();
}

void RedrawClock::close() {
  const std::scoped_lock lock(mutex_);
  open_ = false;
}

}
