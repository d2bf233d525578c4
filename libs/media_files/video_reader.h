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
  imaging::Picture picture;  // empty: the caller didn't want it
};

class VideoReader {
 public:
  virtual ~VideoReader() = default;
  virtual Result<std::optional<VideoFrame>> next(bool wanted = true) = 0;  // none: the end

  // The next frame is the key frame before that time. Frames have no picture until the time is reached.
  virtual Result<void> seek(std::chrono::microseconds) = 0;

  std::optional<std::chrono::microseconds> duration;
  std::optional<uint64_t> frame_count;  // none: the file doesn't say
  size_t memory = 0;                    // bytes that the reader may take, estimated from the size of the pictures
};

// The file or the source must outlive the reader. A file can't make the reader open other files or the network.
Result<std::unique_ptr<VideoReader>> open_video(std::string_view file, Bounds);
Result<std::unique_ptr<VideoReader>> open_video_from(Source&, Bounds);  // for a file that is still arriving

}
