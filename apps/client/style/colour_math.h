#pragma once

#include <cstdint>

#include "toolkit/types.h"

// Arithmetic on colours that users choose: profile themes, role colours, gradients. All results except those of `mix`
// are opaque.
namespace colour_math {

using toolkit::Colour;

// Three channels of any colour space.
struct Channels {
  float a = 0, b = 0, c = 0;
};

constexpr Channels channels_of(uint32_t rgb) {  // 0xRRGGBB, as the service sends colours; 0 to 255 each
  return {float(rgb >> 16 & 255), float(rgb >> 8 & 255), float(rgb & 255)};
}
constexpr Channels channels_of(Colour colour) {
  return {float(colour.r), float(colour.g), float(colour.b)};
}
Colour opaque(Channels rgb);  // rounded and clamped
constexpr Colour from_rgb(uint32_t rgb) {
  return {uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb), 255};
}
Colour mix(Colour from, Colour to, float share);  // `share` of `to`, from 0 to 1

// Red, green and blue go from 0 to 255, and beyond after lab_to_rgb.
Channels rgb_to_lab(Channels rgb);
Channels lab_to_rgb(Channels lab);
Channels rgb_to_oklab(Channels rgb);
Channels rgb_to_hsl(Channels rgb);  // degrees, 0 to 1, 0 to 1
Channels hsl_to_rgb(Channels hsl);

float luminance(Channels rgb);  // relative, 0 to 1

Colour over(Colour pane, Colour ground);  // a translucent colour over an opaque one

Colour hue_tint(uint32_t rgb, bool dark);  // a very dark or very light colour of the same hue

// The surface of a profile with these theme colours, and variants of it towards black or white.
Colour theme_surface(uint32_t primary, uint32_t accent, bool dark);
Colour mix_toward(Colour, bool dark, float amount);

Colour contrast_for_white_text(uint32_t rgb);  // a fill on which white text stays readable

}
