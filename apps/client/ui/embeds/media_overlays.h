#pragma once

#include "style/palette.h"
#include "ui/widgets/names.h"

// What lies over pictures and videos within messages.
namespace ui::embeds {

// "SPOILER" in the middle.
void paint_spoiler_label(Painter&, const Rect& hidden, bool hovered);

// Hidden media: a blurred preview of the address when the service has one. True: clicked.
bool draw_spoiler_cover(Ui&, Vec2 size, std::string_view address);

// A dark pill with one button, for players that only a browser has. True: clicked.
bool draw_browser_button(Ui&, Vec2 center, Id);

}
