#pragma once

#include <optional>
#include <string>

#include "ui/widgets/names.h"

namespace ui::spotify_player {

void paint_cover(Ui&, const Rect&, const std::optional<std::string>& picture);  // a note until it is there

}
