#pragma once

#include "media_files/video_reader.h"

// What the module with FFmpeg offers. Private to this library.
namespace media_files {

struct MediaModule {
  Result<std::unique_ptr<VideoReader>> (*open_video)(std::string_view file, Bounds);
  Result<std::unique_ptr<VideoReader>> (*open_video_at)(const std::string& address, Bounds);
};

namespace in_module {
Result<std::unique_ptr<VideoReader>> open_video(std::string_view file, Bounds);
Result<std::unique_ptr<VideoReader>> open_video_at(const std::string& address, Bounds);
}

}
