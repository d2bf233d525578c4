#include "base/module.h"
#include "platform/sound_module.h"

namespace sound_output {

Result<std::unique_ptr<Output>> open(int rate, int channels, const char* purpose, std::string_view device) {
  static const auto module = base::load_module<SoundModule>("sound");
  if (!module) return std::unexpected(module.error());
  return (*module)->open(rate, channels, purpose, device);
}

}
