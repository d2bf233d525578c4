#include "platform/capture/picker.h"

#include "base/log.h"
#include "base/module.h"
#include "platform/pipewire_module.h"

namespace capture {

Result<std::unique_ptr<PickedScreen>> pick_screen() {
  const auto pipewire = base::load_module<PipewireModule>("pipewire");
  if (pipewire) return (*pipewire)->pick_screen();
  log::warn("voice::screen::capture", "Go Live: {}", pipewire.error().text);
  return std::unexpected(base::Error{"Screen sharing needs PipeWire on this desktop"});
}

}
