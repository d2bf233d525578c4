#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string_view>

#include "platform/capture/cameras.h"

// Shared by the two ways to reach a camera, PipeWire and the kernel. Private to this library.
namespace capture {

constexpr size_t MOST_CAMERAS = 64, MOST_MODES = 256;
constexpr uint32_t CAMERA_FRAMES_PER_SECOND = 30;
constexpr char CAMERA_IS_MISSING[] = "The selected camera is not connected";
constexpr char CAMERA_IS_BUSY[] = "The camera could not be opened; another app may be using it";

struct CameraMode {
  Layout layout = Layout::Yuy2;
  Size size;
  double frames_per_second = 0;  // the most
};

// Prefers a smooth picture to a sharp one. Then it takes the largest mode that fits, or the smallest if none does;
// among equal ones, the first.
std::optional<CameraMode> best_mode(std::span<const CameraMode>, Size wanted);

uint64_t camera_id(std::string_view device_key);

namespace v4l2 {
std::vector<Camera> list_cameras();
Result<std::unique_ptr<Stream>> open_camera(uint64_t id, Size wanted);
}

}
