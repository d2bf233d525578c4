#pragma once

#include "toolkit/painter.h"

// The player's icons are drawn, so that one shape serves every size.
namespace ui::embeds {

void paint_play_icon(toolkit::Painter&, toolkit::Vec2 center, float size, toolkit::Colour);
void paint_pause_icon(toolkit::Painter&, toolkit::Vec2 center, float size, toolkit::Colour);
void paint_full_screen_icon(toolkit::Painter&, toolkit::Vec2 center, float size, toolkit::Colour);

}
