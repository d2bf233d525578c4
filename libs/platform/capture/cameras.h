#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/result.h"
#include "platform/capture/stream.h"

// Cameras. Those of PipeWire can be used by several programs at once; if it has none, those of the kernel are used.
// Each function may wait.
namespace capture {

struct Camera {
  uint64_t id = 0;  // never 0; stays the same from run to run
  std::string name;
};

std::vector<Camera> list_cameras();
Result<std::unique_ptr<Stream>> open_camera(uint64_t id, Size wanted);

}
