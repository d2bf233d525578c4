#pragma once

#include "style/palette.h"

// Colours that users, servers and pictures choose, made readable as text. What has a contrast of 3:1 stays as it is.
namespace palette {

inline constexpr float LEAST_CONTRAST = 3;
float contrast(Colour, Colour);  // from 1 to 21

// The colour as much lighter or darker as it must be to be read on the ground. Its hue stays.
Colour legible(Colour text, Colour ground);
Colour legible(Colour text);  // on every surface of the theme

// For a theme of others, which may give texts and their ground the same colour: whoever loads it must be able to read
// the way back.
Palette with_visible_texts(Palette);

// The surface that is nearest to the texts: a selected row, or a popout.
Colour hardest_ground();

// At least `wanted`: how far text of that colour may fade on every surface of the theme.
float legible_opacity(Colour text, float wanted);
Colour faded(Colour text, float wanted);  // by that opacity

}
