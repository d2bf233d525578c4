#pragma once

#include <string_view>

#include "ui/widgets/names.h"

// Marks, badges and shapes that are drawn by hand.
namespace ui {

void paint_switch_mark(Painter&, Vec2 center, bool on, Colour);  // check or cross, when the user wants them
void paint_check_mark(Painter&, Vec2 center, float box, Colour);
void paint_sparkle(Painter&, Vec2 center, float size, Colour);
void paint_gradient_rect(Painter&, const Rect&, float radius, Colour left, Colour right);
void paint_hexagon_badge(Painter&, Vec2 center, float size, Colour);
void paint_soft_shadow(Painter&, Vec2 left, float right, float intensity);
void paint_scrolling_banner(Ui&, const Rect& area, std::string_view address, float scrolled);
drawcore::Shape fade_shape(drawcore::Shape, float factor);  // rectangles' fills and meshes

}
