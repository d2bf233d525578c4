#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/result.h"
#include "platform/capture/stream.h"

// Cameras: PipeWire's, which several programs can share; where that has none, the kernel's. Each function may wait.
namespace capture {

struct Camera {
  uint64_t id = 0;  // never 0, and the same tomorrow
  std::string name;
};

std::vector<Camera> list_cameras();
Result<std::unique_ptr<Stream>> open_camera(uint64_t id, Size wanted);

}
