#pragma once

#include "toolkit/types.h"

// Colours that users, servers and pictures choose, made readable as text. What has a contrast of 3:1 stays as it is.
namespace palette {

using toolkit::Colour;

inline constexpr float LEAST_CONTRAST = 3;
float contrast(Colour, Colour);  // from 1 to 21

// The colour as much lighter or darker as it must be to be read on the ground. Its hue stays.
Colour legible(Colour text, Colour ground);
Colour legible(Colour text);  // on every surface of the theme

// The surface that is nearest to the texts: a selected row, or a popout.
Colour hardest_ground();

// At least `wanted`: how far text of that colour may fade on every surface of the theme.
float legible_opacity(Colour text, float wanted);
Colour faded(Colour text, float wanted);  // by that opacity

}
