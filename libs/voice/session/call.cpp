/*
 * Runs a voice call, with its camera and the streams that the user sends or watches beside it.
 * Each connect() makes a plan, from which a media thread builds the worker, voices and video of
 * that one connection, while Lasting carries the settings, the stream mix and the remote frames
 * over to the next. One mutex guards the threads and the camera, and another, inside Lasting,
 * guards the settings, which the audio side reads through a callback.
 */
#include "voice/session/call.h"

#include <algorithm>
#include <mutex>

#include "voice/audio/voice_track.h"
#include "voice/audio/worker.h"
#include "voice/session/streams.h"
#include "voice/video/cameras.h"
#include "voice/video/receiver.h"
#include "voice/video/sender.h"

namespace voice {
namespace {

class Camera final : public CameraFeed {
 public:
  explicit Camera(std::shared_ptr<share::Capture> capture) : capture_(std::move(capture)) {}

  std::optional<Picture> latest() override { return capture_->preview(); }
  VideoStats stats() override { return capture_->video->counters().read(); }
  std::optional<std::string> failure() override { return capture_->video->failure(); }
  // Points at the video but shares ownership of the whole capture, so the capture lives as long as
  // somebody holds the source.
  std::shared_ptr<video::VideoSource> source() const { return {capture_, capture_->video.get()}; }

 private:
  const std::shared_ptr<share::Capture> capture_;
};

// What a call keeps from one server to the next, and shares with the threads of its connections.
struct Lasting {
  // Returns a copy, so the lock isn't held while the settings are used.
  CallSettings settings() {
    const std::lock_guard lock(mutex);
    return applied;
  }

  std::mutex mutex;
  CallSettings applied;
  stream::StreamMix mix;
  std::shared_ptr<video::RemoteFrames> frames;
};

// Final, since a worker that gives up has tried the speaker for seconds already.
audio::Worker::GiveUp ending(const MediaThread& thread) {
  // The callback keeps its own copy of the thread's handle, so the worker can end the connection
  // from its own thread.
  return [thread](std::string why) { thread.stop(Failure{std::move(why), Failure::Final}); };
}

// Tracks of one connection, together with the objects that they use.
struct CallMedia {
  CallMedia(const Workshop& shop, const std::shared_ptr<Lasting>& call, UserId own, const MediaThread& thread)
      : worker(std::make_shared<audio::Worker>(shop.controls, shop.devices, audio::Use::Call, ending(thread))),
        voices(
            *worker, [call] { return call->settings(); }, own,
            [call](std::optional<Block>& block, bool play, bool stalled) { call->mix.mix_into(block, play, stalled); }),
        // They show without a click, so this process reads nothing of them, as it would for the graphics hardware.
        cameras(call->frames, {.open_software = shop.controls.open_decoder_process.load()}) {}
  // The worker's thread shares ownership of the worker and would run on without this. It is told
  // to stop while the other members still exist.
  ~CallMedia() { worker->stop(); }

  // The order of these members matters: voices is built on the worker, and receiver on cameras.
  const std::shared_ptr<audio::Worker> worker;
  VoiceTrack voices;
  video::RemoteCameras cameras;
  video::VideoReceiver receiver{Role::Call, cameras};
};

// 4000 becomes 8000, and 500,000 becomes 384,000.
CallSettings within_range(CallSettings settings) {
  constexpr uint32_t LEAST_BITRATE = 8000, MOST_BITRATE = 384'000;
  settings.bitrate = std::clamp(settings.bitrate, LEAST_BITRATE, MOST_BITRATE);
  return settings;
}

class RunningCall final : public VoiceCall {
 public:
  RunningCall(const Workshop& shop, CallSettings settings, Redraw redraw) : shop_(shop), redraw_(std::move(redraw)) {
    lasting_->applied = within_range(std::move(settings));
    lasting_->frames = std::make_shared<video::RemoteFrames>(redraw_);
  }

  ~RunningCall() override {
    if (thread_) thread_->stop();
    for (const MediaThread& stream : streams_) stream.stop();
  }

  // Replaces the connection, if there is one, and keeps the camera and everything in Lasting.
  void connect(Login login, Report report) override {
    const auto sender = std::make_shared<video::VideoSender>(Role::Call);
    auto plan = plan_for(Role::Call, std::move(login), std::move(report));
    // Captures copies and shared pointers instead of this object, since the plan is handed to
    // another thread. The user is read here, while the plan still holds its login.
    plan.make_tracks = [shop = shop_, call = lasting_, own = plan.login.user,
                        sender](const MediaThread& thread) -> Result<Tracks> {
      const auto media = std::make_shared<CallMedia>(shop, call, own, thread);
      // The thread gets the worker alone. If it held the whole media, their destructor, which
      // stops the worker, would wait for a thread that waits for it.
      if (!shop.threads.start("talverno-voice-audio", [worker = media->worker] { worker->run(); }))
        return std::unexpected(base::Error{"Could not start audio device worker"});
      // The first and the last track share ownership of the media, so these go, and the worker
      // stops, when both tracks are released.
      return Tracks{{media, &media->voices}, sender, {media, &media->receiver}};
    };

    // Held to the end, so that set_camera() can't slip in between handing over the camera and
    // publishing the new sender.
    const std::lock_guard lock(mutex_);
    if (thread_) thread_->stop();
    if (camera_) sender->set_source(camera_);
    camera_sender_ = sender;
    thread_ = MediaThread::start(shop_.threads, std::move(plan));
  }

  void apply(CallSettings settings) override {
    const std::lock_guard lock(lasting_->mutex);
    lasting_->applied = within_range(std::move(settings));
  }

  bool set_camera(std::shared_ptr<CameraFeed> feed) override {
    const std::lock_guard lock(mutex_);
    // Before the first connect() there is no thread and so nothing has ended: the camera is kept,
    // and connect() hands it to the sender.
    const bool has_ended = thread_ && thread_->has_ended();
    // The cast is valid only for feeds from make_camera_feed(). A null feed turns the camera off.
    camera_ = feed && !has_ended ? static_cast<Camera&>(*feed).source() : nullptr;
    if (const auto sender = camera_sender_.lock()) sender->set_source(camera_);
    return !has_ended;
  }

  std::shared_ptr<RemoteVideoFrames> remote_video() override { return lasting_->frames; }

  std::shared_ptr<OwnStream> go_live(Login login, ShareWish wish, Report report) override {
    auto plan = plan_for(Role::Stream, std::move(login), std::move(report));
    return keep(start_stream(shop_, std::move(plan), std::move(wish), redraw_));
  }

  std::shared_ptr<WatchedStream> watch(Login login, Report report) override {
    auto plan = plan_for(Role::Watch, std::move(login), std::move(report));
    return keep(watch_stream(shop_, std::move(plan), lasting_->mix, redraw_));
  }

 private:
  MediaThread::Plan plan_for(Role role, Login login, Report report) const {
    return {.role = role,
            .login = std::move(login),
            .server = shop_.controls.server(),
            .signing_key = signing_key_,
            .report = std::move(report)};
  }

  template <class Handle> std::shared_ptr<Handle> keep(StartedStream<Handle> stream) {
    const std::lock_guard lock(mutex_);
    // Drops the streams that are over, so the list doesn't grow with each one started during a
    // long call.
    std::erase_if(streams_, [](const MediaThread& thread) { return thread.has_ended(); });
    streams_.push_back(stream.thread);
    return stream.handle;
  }

  const Workshop shop_;
  const Redraw redraw_;
  const std::shared_ptr<Lasting> lasting_ = std::make_shared<Lasting>();
  // Made once, so all connections of this call, its streams included, are given the same key.
  const std::shared_ptr<const mls::SigningKey> signing_key_ =
      std::make_shared<const mls::SigningKey>(mls::SigningKey::generate());

  std::mutex mutex_;
  std::optional<MediaThread> thread_;
  std::shared_ptr<video::VideoSource> camera_;
  // Weak, since the sender belongs to the tracks of its connection and may be gone before the next
  // connect().
  std::weak_ptr<video::VideoSender> camera_sender_;
  std::vector<MediaThread> streams_;
};

}

std::unique_ptr<VoiceCall> make_call(const Workshop& shop, CallSettings settings, Redraw redraw) {
  return std::make_unique<RunningCall>(shop, std::move(settings), std::move(redraw));
}

std::shared_ptr<CameraFeed> make_camera_feed(std::shared_ptr<share::Capture> capture) {
  return std::make_shared<Camera>(std::move(capture));
}

}
