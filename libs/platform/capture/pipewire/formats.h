#pragma once

#include <cstdint>
#include <optional>

#include <spa/pod/builder.h>

#include "platform/capture/camera_modes.h"

// Video formats as PipeWire writes them.
namespace capture::pipewire {

// If the format has a range of sizes, takes the one nearest to `wanted`. None: we can't read that layout.
std::optional<CameraMode> read_mode(const spa_pod* format, Size wanted = {});

const spa_pod* camera_format(spa_pod_builder&, const CameraMode&);
const spa_pod* screen_format(spa_pod_builder&);  // of any size

}
