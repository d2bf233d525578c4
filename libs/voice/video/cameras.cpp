#include "voice/video/cameras.h"

#include <utility>

namespace voice::video {

std::optional<Picture> RemoteFrames::latest(UserId user, bool is_seen) {
  const std::lock_guard lock(mutex_);
  const auto slot = slots_.find(user);
  return slot != slots_.end() ? slot->second->latest(is_seen) : std::nullopt;
}

void RemoteFrames::set_box(UserId user, uint32_t width, uint32_t height) {
  const std::lock_guard lock(mutex_);
  if (const auto slot = slots_.find(user); slot != slots_.end()) slot->second->set_box(width, height);
}

std::shared_ptr<PictureSlot> RemoteFrames::add(UserId user) {
  constexpr uint32_t WIDTH = 1280, HEIGHT = 720;  // until it is known where the pictures are shown
  const auto slot = std::make_shared<PictureSlot>(redraw_);
  slot->set_box(WIDTH, HEIGHT);
  const std::lock_guard lock(mutex_);
  slots_[user] = slot;
  return slot;
}

void RemoteFrames::remove(UserId user, const PictureSlot& slot) {
  {
    const std::lock_guard lock(mutex_);
    const auto found = slots_.find(user);
    if (found == slots_.end() || found->second.get() != &slot) return;
    slots_.erase(found);
  }
  if (redraw_) redraw_();  // or the last picture would stay on the screen
}

RemoteCameras::RemoteCameras(std::shared_ptr<RemoteFrames> frames, DecoderSetup setup)
    : frames_(std::move(frames)), setup_(std::move(setup)) {
  setup_.room = std::make_shared<ReferenceRoom>();
}

RemoteCameras::~RemoteCameras() {
  for (const auto& [user, camera] : cameras_) frames_->remove(user, *camera.slot);
}

void RemoteCameras::expect(UserId user) {
  if (cameras_.contains(user)) return;
  cameras_[user].slot = frames_->add(user);
}

void RemoteCameras::forget(UserId user) {
  if (const auto camera = cameras_.extract(user)) frames_->remove(user, *camera.mapped().slot);
}

bool RemoteCameras::take(Frame frame, Time now) {
  constexpr std::chrono::seconds LOOKED_AWAY{3};
  const auto found = cameras_.find(frame.user);
  if (found == cameras_.end()) return false;
  auto& [slot, decoder, seen_at] = found->second;
  if (slot->was_seen()) seen_at = now;
  if (now - seen_at > LOOKED_AWAY) {
    decoder.reset();
    return true;  // no key frame is needed before somebody looks again
  }
  if (!decoder && !frame.is_key) return false;
  if (!decoder) decoder = std::make_unique<Decoder>(slot, setup_);
  return decoder->submit(std::move(frame), now);
}

// A working decoder finds out by itself whether a later frame needs the lost one.
bool RemoteCameras::goes_on_after_loss(UserId user) {
  const auto camera = cameras_.find(user);
  return camera != cameras_.end() && camera->second.decoder && camera->second.decoder->pictures() > 0;
}

std::vector<UserId> RemoteCameras::take_key_frame_wishes() {
  std::vector<UserId> users;
  for (const auto& [user, camera] : cameras_)
    if (camera.decoder && camera.decoder->take_key_frame_wish()) users.push_back(user);
  return users;
}

VideoCounters* RemoteCameras::counters(UserId user) {
  const auto camera = cameras_.find(user);
  return camera != cameras_.end() ? &camera->second.slot->counters() : nullptr;
}

}
