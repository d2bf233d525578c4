#include "platform/capture/camera_modes.h"

#include <algorithm>
#include <tuple>

namespace capture {

std::optional<CameraMode> best_mode(std::span<const CameraMode> modes, Size wanted) {
  constexpr double SLOWEST_SMOOTH = 23.5;
  const auto rank = [&](const CameraMode& mode) {
    const bool fits = mode.size.width <= wanted.width && mode.size.height <= wanted.height;
    const int64_t area = int64_t{mode.size.width} * mode.size.height;
    return std::tuple(mode.frames_per_second >= SLOWEST_SMOOTH, fits ? area : -area);
  };
  std::optional<CameraMode> best;
  for (const CameraMode& mode : modes) {
    const auto [width, height] = mode.size;
    if (width < 2 || width > 3840 || height < 2 || height > 2160) continue;
    if (!best || rank(mode) > rank(*best)) best = mode;
  }
  return best;
}

// FNV-1a. Don't change it, since preferences store the id.
uint64_t camera_id(std::string_view device_key) {
  uint64_t hash = 0xcbf29ce484222325;
  for (const uint8_t byte : device_key) hash = (hash ^ byte) * 0x100000001b3;
  return std::max<uint64_t>(hash, 1);
}

}
