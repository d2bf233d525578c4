#pragma once

#include <chrono>
#include <memory>
#include <span>
#include <string_view>

#include "base/result.h"

// Sound for the user's speakers or headphones. The first sound of a run loads what it takes. For one thread each.
namespace sound_output {

class Output {
 public:
  virtual ~Output() = default;  // what wasn't heard yet is dropped

  // Waits until there is room, some 80 ms before it is heard. An error: the device is gone.
  virtual Result<void> write(std::span<const float> samples) = 0;
  virtual std::chrono::microseconds delay() = 0;  // until what is written next is heard
};

// The channels take turns. `purpose` is what the desktop's volume control shows. `device` is a speaker's id from
// audio_devices.h; the default speaker stands in when it is empty or gone.
Result<std::unique_ptr<Output>> open(int rate, int channels, const char* purpose, std::string_view device = {});

}
