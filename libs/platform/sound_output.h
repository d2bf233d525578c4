#pragma once

#include <chrono>
#include <memory>
#include <span>
#include <string_view>

#include "base/result.h"

// Sound for the user's speakers or headphones. The first sound of a run loads the libraries for it. Use each Output on
// one thread only.
namespace sound_output {

class Output {
 public:
  virtual ~Output() = default;  // drops what wasn't played yet

  // Waits until the buffer has room for them. It holds some 80 ms. An error: the device is gone.
  virtual Result<void> write(std::span<const float> samples) = 0;
  virtual std::chrono::microseconds delay() = 0;  // how long it takes until samples written now are heard
};

// The samples have one value for each channel in turn. `purpose` is what the desktop's volume control shows. `device`
// is a speaker's id from audio_devices.h; if it is empty or gone, the default speaker is used.
Result<std::unique_ptr<Output>> open(int rate, int channels, const char* purpose, std::string_view device = {});

}
