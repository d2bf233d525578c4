#pragma once

#include <optional>

#include "media/player/player.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

struct SeekBar {
  Id id;
  float left = 0, right = 0, middle = 0;  // of its track
  float reach = 8;                        // the pointer finds it that far above and below
  Colour track;
};

// Shows how far a playback is. Returns where the user wants it to go on: 0 is the beginning, 1 the end.
std::optional<float> draw_seek_bar(Ui&, const SeekBar&, const player::Status&);

}
