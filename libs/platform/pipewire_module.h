#pragma once

#include "platform/capture/cameras.h"
#include "platform/capture/picker.h"

// The functions of the module that contains PipeWire. Private to this library.
namespace capture {

struct PipewireModule {
  std::vector<Camera> (*list_cameras)();
  Result<std::unique_ptr<Stream>> (*open_camera)(uint64_t id, Size wanted);
  Result<std::unique_ptr<PickedScreen>> (*pick_screen)();
};

namespace pipewire {
std::vector<Camera> list_cameras();
Result<std::unique_ptr<Stream>> open_camera(uint64_t id, Size wanted);
Result<std::unique_ptr<PickedScreen>> pick_screen();
}

}
