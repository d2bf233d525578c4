#include "voice/testing/fake_sources.h"

#include <chrono>

#include "platform/desktop_sound.h"

namespace voice::testing {
namespace {

using share::SourceId;

class SignalTap final : public desktop_sound::Tap {
 public:
  explicit SignalTap(Signal signal) : signal_(std::move(signal)) {}

  State state() override { return State::Running; }

  void read(std::deque<float>& onto) override {
    const std::chrono::duration<double> passed = Time::clock::now() - start_;
    for (; double(played_) / SAMPLE_RATE < passed.count(); ++played_)
      onto.insert(onto.end(), 2, signal_(double(played_) / SAMPLE_RATE));
  }

 private:
  const Signal signal_;
  const Time start_ = Time::clock::now();
  uint64_t played_ = 0;
};

// One other program, no relative of ours.
class OnePlayer final : public desktop_sound::Desktop {
 public:
  explicit OnePlayer(Signal signal) : signal_(std::move(signal)) {}

  Result<std::vector<desktop_sound::Player>> players() override {
    return std::vector<desktop_sound::Player>{{.id = 1, .process = 200, .is_playing = true}};
  }
  std::unique_ptr<desktop_sound::Tap> tap(const desktop_sound::Player&) override {
    return std::make_unique<SignalTap>(signal_);
  }
  bool wait_for_change(Time until) override {
    std::this_thread::sleep_until(until);
    return false;
  }
  int own_process() override { return 100; }
  std::optional<int> parent_of(int) override { return 0; }

 private:
  const Signal signal_;
};

}

std::shared_ptr<Clip> FakeSources::clip(SourceId::Kind kind) {
  const std::lock_guard lock(mutex_);
  return clips_[kind].lock();
}

Result<std::vector<ShareSource>> FakeSources::cameras() {
  return std::vector<ShareSource>{{"camera:1", "Numbers"}};
}

Result<std::vector<ShareSource>> FakeSources::share_sources() {
  return std::vector<ShareSource>{{"display:1", "Screen 1"}};
}

std::optional<Picture> FakeSources::thumbnail(SourceId, uint32_t most_width) {
  return Picture{.rgba = std::make_shared<uint8_t[]>(4 * most_width), .width = most_width, .height = 1};
}

std::unique_ptr<SoundCapture> FakeSources::open_sound() {
  if (!setup_.desktop_sound) return std::make_unique<SoundCapture>();
  return SoundCapture::of(std::make_unique<OnePlayer>(setup_.desktop_sound));
}

Result<share::Capture> FakeSources::open(SourceId id, const VideoFormat& format) {
  if (id.number != 1) return std::unexpected(base::Error{"The source is gone"});
  const auto clip = std::make_shared<Clip>(format.width, format.height, format.frames_per_second);
  clip->play();
  const std::lock_guard lock(mutex_);
  clips_[id.kind] = clip;
  return share::Capture{clip, [] { return std::nullopt; }};
}

}
