#pragma once

#include "platform/sound_output.h"

// The functions of the module that contains libpulse. Private to this library.
namespace sound_output {

struct SoundModule {
  Result<std::unique_ptr<Output>> (*open)(int rate, int channels, const char* purpose, std::string_view device);
};

namespace in_module {
Result<std::unique_ptr<Output>> open(int rate, int channels, const char* purpose, std::string_view device);
}

}
