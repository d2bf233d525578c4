#pragma once

#include "style/palette.h"

// Makes colours readable as text that come from users, servers and pictures. A colour with a contrast of at least 3:1
// stays as it is.
namespace palette {

inline constexpr float LEAST_CONTRAST = 3;
float contrast(Colour, Colour);  // from 1 to 21

// Makes the colour just light or dark enough to be read on the ground. Its hue stays.
Colour legible(Colour text, Colour ground);
Colour legible(Colour text);  // on every surface of the theme

// For a theme made by others, which may give a text and its background the same colour: the user must still be able to
// find the setting that removes the theme.
Palette with_visible_texts(Palette);

// The surface on which texts have the least contrast: a selected row, or a popout.
Colour hardest_ground();

// The opacity nearest to `wanted`, but not below it, at which text of that colour is readable on every surface of the
// theme.
float legible_opacity(Colour text, float wanted);
Colour faded(Colour text, float wanted);  // with that opacity

}
