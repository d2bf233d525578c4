/*
 * Keeps a picked screen alive while a stream from it is in use. open() wraps each stream together
 * with a shared pointer to its KeptPick, and the destructor gives up the screen on a detached
 * thread.
 */
#include "voice/share/kept_pick.h"

#include <thread>

namespace voice::share {
namespace {

class PickedStream final : public capture::Stream {
 public:
  PickedStream(std::shared_ptr<KeptPick> pick, std::unique_ptr<capture::Stream> stream)
      : pick_(std::move(pick)), stream_(std::move(stream)) {}

  capture::Size size() override { return stream_->size(); }
  Result<void> next(std::chrono::milliseconds patience, const Take& take) override {
    return stream_->next(patience, take);
  }

 private:
  const std::shared_ptr<KeptPick> pick_;  // first, so that it ends last
  const std::unique_ptr<capture::Stream> stream_;
};

}

KeptPick::~KeptPick() {
  std::thread([screen = std::move(screen_)]() mutable { screen.reset(); }).detach();
}

// The object must be owned by a shared_ptr, or shared_from_this() throws.
Result<std::unique_ptr<capture::Stream>> KeptPick::open() {
  const std::lock_guard lock(mutex_);
  auto stream = screen_->open();
  if (!stream) return stream;
  return std::make_unique<PickedStream>(shared_from_this(), std::move(*stream));
}

}
