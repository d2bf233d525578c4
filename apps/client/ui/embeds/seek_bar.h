#pragma once

#include <optional>

#include "media/player/player.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

struct SeekBar {
  Id id;
  float left = 0, right = 0, middle = 0;  // where its track lies
  float reach = 8;                        // the pointer finds it that far above and below
  Colour track;
};

// How far a playback is. An answer: the user wants that part of the whole, 0 to 1.
std::optional<float> draw_seek_bar(Ui&, const SeekBar&, const player::Status&);

}
