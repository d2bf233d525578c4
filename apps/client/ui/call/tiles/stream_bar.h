#pragma once

#include <cstdint>
#include <string>

#include "calls/golive/golive.h"
#include "style/palette.h"
#include "ui/widgets/names.h"

namespace ui::call {

struct StreamQuality {
  std::string text;  // "720p 30FPS"
  bool needs_nitro = false;
};

// Names the measured values, rounded to the usual ones.
StreamQuality stream_quality(uint32_t height, float frames_per_second);

// Who streams what; at the right end who watches, the quality and "LIVE".
void draw_stream_info_bar(App&, Ui&, const palette::Palette&, const Rect&, const golive::WatchedStream&);

}
