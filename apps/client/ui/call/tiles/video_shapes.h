#pragma once

#include <string_view>

#include "ui/widgets/names.h"

// A moving picture and the marks on it.
namespace ui::call {

// Whole and in the middle, as large as the box allows.
void paint_video(Painter&, const Rect& box, const Texture&, float radius);

void paint_name_pill(Ui&, const Rect& video, std::string_view name);  // in the lower left corner
void paint_frozen_notice(Ui&, const Rect& video, float radius);       // its sender seems to be cut off
void paint_live_badge(Painter&, Vec2 at, Align2 = LEFT_CENTER);

}
