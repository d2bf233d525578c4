#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>

#include "base/result.h"
#include "voice/call/engine.h"
#include "voice/video/counters.h"

namespace voice::video {

// Holds the newest picture of a video for the interface: a decoded one, or the preview of a share.
class PictureSlot {
 public:
  using Draw = std::function<Result<void>(std::span<uint8_t> rgba)>;

  explicit PictureSlot(Redraw = {});

  // `draw` fills every byte of a buffer that nobody else holds. If it fails, the last picture stays.
  Result<void> publish(uint32_t width, uint32_t height, const Draw& draw);

  void refuse();  // the video is too large: a picture without pixels

  std::optional<Picture> latest(bool is_seen = true);
  bool was_seen() { return was_seen_.exchange(false); }  // since this was last asked, or since the beginning

  // The size in pixels of the place where the whole picture is shown. A larger picture would only waste memory.
  void set_box(uint32_t width, uint32_t height);
  uint32_t width_in_box(uint32_t width, uint32_t height);  // the width at which such a picture fills the box

  VideoCounters& counters() { return counters_; }

 private:
  struct Spare;

  void put(Picture);

  const Redraw redraw_;
  const std::shared_ptr<Spare> spare_;
  VideoCounters counters_;
  std::atomic<bool> was_seen_ = true;
  std::atomic<uint32_t> box_width_ = UINT32_MAX, box_height_ = UINT32_MAX;
  std::mutex mutex_;
  std::optional<Picture> latest_;
};

}
