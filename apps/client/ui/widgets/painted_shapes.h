#pragma once

#include <span>
#include <string_view>

#include "ui/widgets/names.h"

// Icons, badges and shapes that are drawn by code.
namespace ui {

void paint_switch_mark(Painter&, Vec2 center, bool on, Colour);  // check or cross, if the user wants these marks
void paint_check_mark(Painter&, Vec2 center, float box, Colour);
void paint_sparkle(Painter&, Vec2 center, float size, Colour);
void paint_circular_arrow_icon(Painter&, const Rect&, Colour);
void paint_gradient_rect(Ui&, const Rect&, float radius, Colour left, Colour right);

enum class Seal : uint8_t { Plain, Boosted, Verified, Community };
void paint_seal_badge(Ui&, Vec2 center, Seal);  // beside a server's name, 18 across

enum class WindowGlyph : uint8_t { Close, Maximise, Restore, Minimise };
void paint_window_glyph(Painter&, Vec2 center, WindowGlyph, Colour);

void paint_soft_shadow(Painter&, Vec2 left, float right, float intensity);
void paint_scrolling_banner(Ui&, const Rect& area, std::string_view address, float scrolled);

// A filled shape with a smooth edge. `vertex_at` gives each place its colour or texture. The outline runs clockwise
// around the centre.
drawcore::Mesh smooth_shape(const Ui&, Vec2 center, std::span<const Vec2> outline,
                            FunctionRef<drawcore::Vertex(Vec2)> vertex_at);

}
