#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>

#include "platform/capture/stream.h"
#include "voice/share/encoder.h"
#include "voice/share/sources.h"

namespace voice::share {

struct ShareSettings {
  bool is_camera = false;
  VideoFormat format;  // from `fit_format`
  OpenHardwareEncoder open_hardware;
  std::chrono::milliseconds first_frame_within = std::chrono::seconds(15);
  std::optional<uint32_t> height = {};  // as asked of `fit_format`: the format follows a source that changes its size
};

// Returns an even size in the source's shape, no larger than the source or 4K. A height of 0 asks for the source's.
Result<VideoFormat> fit_format(Size source, uint32_t height, uint32_t frames_per_second);

// Two threads: one takes pictures at the format's rate, the other makes previews and encodes.
Result<Capture> start_screen_share(std::unique_ptr<capture::Stream>, ShareSettings, Redraw);

}
