#pragma once

#include <map>
#include <memory>
#include <mutex>

#include "voice/call/engine.h"
#include "voice/video/decoder.h"
#include "voice/video/picture_slot.h"
#include "voice/video/receiver.h"

namespace voice::video {

// A slot for each camera of a call. It outlives the connections; any thread may use it.
class RemoteFrames final : public RemoteVideoFrames {
 public:
  explicit RemoteFrames(Redraw redraw = {}) : redraw_(std::move(redraw)) {}

  std::optional<Picture> latest(UserId, bool is_seen = true) override;
  void set_box(UserId, uint32_t width, uint32_t height) override;

  std::shared_ptr<PictureSlot> add(UserId);  // in place of an earlier one
  void remove(UserId, const PictureSlot&);   // unless another has taken its place

 private:
  const Redraw redraw_;
  std::mutex mutex_;
  std::map<UserId, std::shared_ptr<PictureSlot>> slots_;
};

// The frames of a call's receiver go to a decoder for each user:
//
//   RemoteCameras cameras(frames, setup);
//   VideoReceiver receiver(Role::Call, cameras);
class RemoteCameras final : public FrameSink {
 public:
  RemoteCameras(std::shared_ptr<RemoteFrames>, DecoderSetup);
  ~RemoteCameras() override;

  void expect(UserId) override;
  void forget(UserId) override;
  bool take(Frame, Time) override;
  bool goes_on_after_loss(UserId) override;
  std::vector<UserId> take_key_frame_wishes() override;
  VideoCounters* counters(UserId) override;

 private:
  struct Camera {
    std::shared_ptr<PictureSlot> slot;
    std::unique_ptr<Decoder> decoder;  // null: nobody looks, or no key frame has come since
    Time seen_at;
  };

  const std::shared_ptr<RemoteFrames> frames_;
  DecoderSetup setup_;
  std::map<UserId, Camera> cameras_;
};

}
