#pragma once

#include <memory>
#include <optional>

#include "platform/capture/camera_modes.h"
#include "platform/capture/pipewire/client.h"

namespace capture::pipewire {

// Opens a camera in that mode or, without a mode, a screen. Null: no format was agreed on.
std::unique_ptr<Stream> open_node(std::unique_ptr<Client>, uint32_t node, const std::optional<CameraMode>&);

}
