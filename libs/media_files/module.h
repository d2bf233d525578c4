#pragma once

#include "media_files/sound_reader.h"
#include "media_files/video_reader.h"

// The functions of the module that contains FFmpeg. Private to this library.
namespace media_files {

struct MediaModule {
  Result<std::unique_ptr<VideoReader>> (*open_video)(std::string_view file, Bounds);
  Result<std::unique_ptr<VideoReader>> (*open_video_from)(Source&, Bounds);
  Result<std::unique_ptr<SoundReader>> (*open_sound)(std::string_view file, SoundForm);
  Result<std::unique_ptr<SoundReader>> (*open_sound_from)(Source&, SoundForm);
};

namespace in_module {
Result<std::unique_ptr<VideoReader>> open_video(std::string_view file, Bounds);
Result<std::unique_ptr<VideoReader>> open_video_from(Source&, Bounds);
Result<std::unique_ptr<SoundReader>> open_sound(std::string_view file, SoundForm);
Result<std::unique_ptr<SoundReader>> open_sound_from(Source&, SoundForm);
}

}
