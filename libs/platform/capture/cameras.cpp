#include "platform/capture/cameras.h"

#include "base/module.h"
#include "platform/capture/camera_modes.h"
#include "platform/pipewire_module.h"

namespace capture {

std::vector<Camera> list_cameras() {
  if (const auto pipewire = base::load_module<PipewireModule>("pipewire"))
    if (auto cameras = (*pipewire)->list_cameras(); !cameras.empty()) return cameras;
  return v4l2::list_cameras();
}

Result<std::unique_ptr<Stream>> open_camera(uint64_t id, Size wanted) {
  if (const auto pipewire = base::load_module<PipewireModule>("pipewire"))
    if (auto stream = (*pipewire)->open_camera(id, wanted); stream || stream.error().text != CAMERA_IS_MISSING)
      return stream;
  return v4l2::open_camera(id, wanted);
}

}
