#pragma once

#include <cstdint>

#include "style/palette.h"
#include "ui/widgets/names.h"

// Under a theme with a gradient the window looks as if one gradient lay behind all of it and every surface were a
// tinted pane over it.
namespace ui {

// How much of the gradient shows through a surface; the theme names the amounts.
enum class Pane : uint8_t { Base, Overlay, Tinted };

// Panels leave the gradient behind them free; without one they have their own colour.
Colour panel_fill(const palette::Palette&, Colour plain);

// Paints nothing under a theme without a gradient.
void paint_theme_gradient(Context&, Painter&, const Rect&, float radius, Pane);

Colour sample_gradient(const palette::Gradient&, const Rect& spanned, Vec2 at);

// What a pane shows at that place, for pieces that have to match it; without a gradient the plain colour.
Colour theme_surface_colour(const Context&, Vec2 at, Pane, Colour plain);

}
