#pragma once

#include "toolkit/types.h"

// Colours that users, servers and pictures choose, made readable as text. What has a contrast of 3:1 stays as it is.
namespace palette {

using toolkit::Colour;

inline constexpr float LEAST_CONTRAST = 3;
float contrast(Colour, Colour);  // from 1 to 21

// With its hue, as much lighter or darker as the ground demands.
Colour legible(Colour text, Colour ground);
Colour legible(Colour text);  // on the theme's own ground

// At least `wanted`: how far text of that colour may fade on the theme's ground.
float legible_opacity(Colour text, float wanted);

}
