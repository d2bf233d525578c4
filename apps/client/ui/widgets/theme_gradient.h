#pragma once

#include <cstdint>

#include "style/palette.h"
#include "ui/widgets/names.h"

// Under a theme with a gradient the window looks as if one gradient were behind all of it, and every surface a tinted
// pane over the gradient.
namespace ui {

// How much of the gradient shows through a surface. The theme sets the amount for each.
enum class Pane : uint8_t { Base, Overlay, Tinted };

// The fill of a panel: none if there is a gradient behind it, otherwise `plain`.
Colour panel_fill(const palette::Palette&, Colour plain);

// Paints nothing under a theme without a gradient.
void paint_theme_gradient(Context&, Painter&, const Rect&, float radius, Pane);

Colour sample_gradient(const palette::Gradient&, const Rect& spanned, Vec2 at);

// The colour of a pane at that place, for pieces that have to match it; without a gradient the plain colour.
Colour theme_surface_colour(const Context&, Vec2 at, Pane, Colour plain);

}
