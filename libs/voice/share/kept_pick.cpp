#include "voice/share/kept_pick.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace voice::share {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr std::chrono::seconds KEPT_UNUSED_FOR = 2min, KEPT_AFTER_USE_FOR = 3s;

}

struct KeptPick::State {
  class Stream;

  void release_when_idle() {
    std::unique_lock lock(mutex);
    while (streams > 0 || Clock::now() < kept_until) {
      if (streams > 0)
        changed.wait(lock);
      else
        changed.wait_until(lock, Clock::time_point(kept_until));
    }
    screen.reset();
  }

  std::mutex mutex;
  std::condition_variable changed;
  std::unique_ptr<capture::PickedScreen> screen;
  int streams = 0;
  Clock::time_point kept_until = Clock::now() + KEPT_UNUSED_FOR;
};

class KeptPick::State::Stream final : public capture::Stream {
 public:
  Stream(std::shared_ptr<State> pick, std::unique_ptr<capture::Stream> stream)
      : pick_(std::move(pick)), stream_(std::move(stream)) {}
  ~Stream() override {
    stream_.reset();
    const std::lock_guard lock(pick_->mutex);
    --pick_->streams;
    pick_->kept_until = Clock::now() + KEPT_AFTER_USE_FOR;
    pick_->changed.notify_all();
  }

  capture::Size size() override { return stream_->size(); }
  Result<void> next(std::chrono::milliseconds patience, const Take& take) override {
    return stream_->next(patience, take);
  }

 private:
  const std::shared_ptr<State> pick_;
  std::unique_ptr<capture::Stream> stream_;
};

KeptPick::KeptPick(std::unique_ptr<capture::PickedScreen> screen) : state_(std::make_shared<State>()) {
  state_->screen = std::move(screen);
  std::thread([state = state_] { state->release_when_idle(); }).detach();
}

Result<std::unique_ptr<capture::Stream>> KeptPick::open() {
  const std::lock_guard lock(state_->mutex);
  if (!state_->screen) return std::unexpected(base::Error{"The selected screen or window stopped sharing"});
  auto stream = state_->screen->open();
  if (!stream) return stream;
  ++state_->streams;
  return std::make_unique<State::Stream>(state_, std::move(*stream));
}

}
