#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "imaging/picture.h"
#include "media_files/source.h"

// The pictures of a video, one after the other. The first video of a run loads FFmpeg.
namespace media_files {

struct Bounds {
  uint32_t width = 0, height = 0;  // larger pictures are made smaller
};

struct VideoFrame {
  std::chrono::microseconds time{};
  imaging::Picture picture;  // empty: nobody wanted it
};

class VideoReader {
 public:
  virtual ~VideoReader() = default;
  virtual Result<std::optional<VideoFrame>> next(bool wanted = true) = 0;  // none: the end

  // The next frame is the key frame before it. Until that time is reached, frames come without a picture.
  virtual Result<void> seek(std::chrono::microseconds) = 0;

  std::optional<std::chrono::microseconds> duration;
  std::optional<uint64_t> frame_count;  // if the file tells
  size_t memory = 0;                    // that it may take, by the size of its pictures
};

// The file or the source must stay until the reader goes. Nothing in it leads to other files or the network.
Result<std::unique_ptr<VideoReader>> open_video(std::string_view file, Bounds);
Result<std::unique_ptr<VideoReader>> open_video_from(Source&, Bounds);  // while it arrives

}
