#include "voice/session/streams.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "voice/stream/sound_track.h"
#include "voice/stream/watch_track.h"
#include "voice/video/sender.h"

namespace voice {
namespace {

// The connection owns the capture: a handle that is kept after the end must not keep the screen filmed.
class CaptureView {
 public:
  void show(const std::shared_ptr<share::Capture>& capture) {
    const std::lock_guard lock(mutex_);
    capture_ = capture;
  }

  std::shared_ptr<share::Capture> capture() {
    const std::lock_guard lock(mutex_);
    return capture_.lock();
  }

 private:
  std::mutex mutex_;
  std::weak_ptr<share::Capture> capture_;
};

class SentStream final : public OwnStream {
 public:
  SentStream(MediaThread thread, std::shared_ptr<CaptureView> view)
      : thread_(std::move(thread)), view_(std::move(view)) {}
  ~SentStream() override { thread_.stop(); }

  std::optional<Picture> latest() override {
    const auto capture = view_->capture();
    return capture ? capture->preview() : std::nullopt;
  }

  VideoStats stats() override {
    const auto capture = view_->capture();
    return capture ? capture->video->counters().read() : VideoStats{};
  }

  void stop() override { thread_.stop(); }

 private:
  const MediaThread thread_;
  const std::shared_ptr<CaptureView> view_;
};

using Volume = std::atomic<uint16_t>;

class ReceivedStream final : public WatchedStream {
 public:
  ReceivedStream(MediaThread thread, std::shared_ptr<video::PictureSlot> slot, std::shared_ptr<Volume> volume)
      : thread_(std::move(thread)), slot_(std::move(slot)), volume_(std::move(volume)) {}
  ~ReceivedStream() override { thread_.stop(); }

  std::optional<Picture> latest() override { return slot_->latest(); }
  VideoStats stats() override { return slot_->counters().read(); }
  void stop() override { thread_.stop(); }
  void set_volume(uint16_t percent) override { *volume_ = percent; }

 private:
  const MediaThread thread_;
  const std::shared_ptr<video::PictureSlot> slot_;
  const std::shared_ptr<Volume> volume_;
};

Result<Tracks> sending_tracks(const Workshop& shop, const ShareWish& wish, const Redraw& redraw, CaptureView& view) {
  const auto id = share::parse_source_id(wish.source_id);
  if (!id) return std::unexpected(base::Error{"Unknown screen source"});
  auto opened = shop.sources.open_share(*id, wish, redraw);
  if (!opened) return std::unexpected(opened.error());
  const auto capture = shop.hold(std::move(*opened));
  view.show(capture);

  const auto sender = std::make_shared<video::VideoSender>(Role::Stream);
  sender->set_source({capture, capture->video.get()});
  if (!wish.with_audio) return Tracks{sender};
  return Tracks{std::make_shared<SoundTrack>(shop.sources.open_sound()), sender};
}

}

StartedStream<OwnStream> start_stream(const Workshop& shop, MediaThread::Plan plan, ShareWish wish, Redraw redraw) {
  const auto view = std::make_shared<CaptureView>();
  plan.make_tracks = [=](const MediaThread&) { return sending_tracks(shop, wish, redraw, *view); };
  const auto thread = MediaThread::start(shop.threads, std::move(plan));
  return {std::make_shared<SentStream>(thread, view), thread};
}

StartedStream<WatchedStream> watch_stream(const Workshop& shop, MediaThread::Plan plan, stream::StreamMix& mix,
                                          Redraw redraw) {
  const auto slot = std::make_shared<video::PictureSlot>(std::move(redraw));
  const auto volume = std::make_shared<Volume>(100);
  plan.make_tracks = [input = mix.add_input(volume), slot, setup = shop.decoder_setup()](const MediaThread&) mutable {
    return Tracks{std::make_shared<stream::WatchTrack>(std::move(input), slot, setup)};
  };
  const auto thread = MediaThread::start(shop.threads, std::move(plan));
  return {std::make_shared<ReceivedStream>(thread, slot, volume), thread};
}

}
