#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "media_files/source.h"

// The sound of a video or a sound file, piece after piece.
namespace media_files {

struct SoundForm {
  int rate = 48'000;  // samples a second, of each channel
  int channels = 2;
};

struct SoundPiece {
  std::chrono::microseconds time{};  // on the same clock as the pictures of the file
  std::vector<float> samples;        // one sample for each channel in turn
};

class SoundReader {
 public:
  virtual ~SoundReader() = default;
  virtual Result<std::optional<SoundPiece>> next() = 0;      // none: the end
  virtual Result<void> seek(std::chrono::microseconds) = 0;  // the next piece may begin a little earlier

  std::optional<std::chrono::microseconds> duration;
};

// As for videos: the file or the source must outlive the reader.
Result<std::unique_ptr<SoundReader>> open_sound(std::string_view file, SoundForm);
Result<std::unique_ptr<SoundReader>> open_sound_from(Source&, SoundForm);

}
