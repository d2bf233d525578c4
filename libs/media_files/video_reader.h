#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "imaging/picture.h"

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
};

// The file must stay until the reader goes. It can't reach other files or the network.
Result<std::unique_ptr<VideoReader>> open_video(std::string_view file, Bounds);

// Reads the video from the network or the disk while it plays. Once `given_up` is set, whoever waits for the network
// returns; the flag must stay until the reader goes.
Result<std::unique_ptr<VideoReader>> open_video_at(const std::string& address, const std::atomic<bool>& given_up,
                                                   Bounds);

// Fetches a video that can't be played on its way: all of it into an open file, a gigabyte at most.
Result<void> download(const std::string& address, const std::atomic<bool>& given_up, int file);

}
