/*
 * Measures the contrast between colours and shifts lightness or opacity in small steps until a
 * text can be read. The variants without a ground take it from the current palette, so their
 * results change with the theme. The repair of foreign themes works on a palette that is passed in
 * and doesn't touch the current one.
 */
#include "style/legible.h"

#include <algorithm>

#include "style/colour_math.h"
#include "style/palette.h"

namespace palette {

using namespace colour_math;

Colour hardest_ground() {
  const Palette& colours = current();
  return colours.light ? over(colours.bg_selected, colours.bg_secondary) : colours.bg_floating;
}

float contrast(Colour one, Colour other) {
  // The braces matter: with a list, std::minmax returns values, while its two-argument form would
  // return references to temporaries.
  const auto [dark, light] = std::minmax({luminance(channels_of(one)), luminance(channels_of(other))});
  return (light + 0.05f) / (dark + 0.05f);
}

Colour legible(Colour text, Colour ground) {
  constexpr float STEP = 0.02f;
  text = over(text, ground);
  if (contrast(text, ground) >= LEAST_CONTRAST) return text;
  // A ground on which white falls short of 3:1 has a luminance above 0.3, so black reaches at
  // least 7:1 there. One of the two directions therefore leads to a readable colour.
  const float step = contrast(ground, WHITE) >= LEAST_CONTRAST ? STEP : -STEP;
  Channels hsl = rgb_to_hsl(channels_of(text));
  do {
    hsl.c += step;
    text = opaque(hsl_to_rgb(hsl));
  } while (contrast(text, ground) < LEAST_CONTRAST && 0 < hsl.c && hsl.c < 1);
  return text;
}

Colour legible(Colour text) {
  return legible(text, hardest_ground());
}

Palette with_visible_texts(Palette palette) {
  constexpr float HARDLY_SEEN = 1.5f;
  const auto vanishes = [](Colour text, Colour ground) { return contrast(over(text, ground), ground) < HARDLY_SEEN; };
  for (const auto text : {&Palette::text_normal, &Palette::text_muted, &Palette::text_link, &Palette::header_primary,
                          &Palette::header_secondary}) {
    if (vanishes(palette.*text, palette.bg_primary)) palette.*text = legible(palette.*text, palette.bg_primary);
  }
  for (const auto text : {&Palette::interactive_normal, &Palette::interactive_hover, &Palette::interactive_active}) {
    if (vanishes(palette.*text, palette.bg_primary) && vanishes(palette.*text, palette.bg_secondary))
      palette.*text = legible(palette.*text, palette.bg_secondary);
  }
  // White as the ground makes legible() darken the accent.
  if (vanishes(WHITE, palette.accent)) palette.accent = legible(palette.accent, WHITE);  // buttons have white captions
  return palette;
}

float legible_opacity(Colour text, float wanted) {
  constexpr float STEP = 0.05f;
  const Colour ground = hardest_ground();
  while (wanted < 1 && contrast(mix(ground, text, wanted), ground) < LEAST_CONTRAST) wanted += STEP;
  // The last step can overshoot: 0.98 becomes 1.03. Full opacity is also the answer if nothing
  // less is readable.
  return std::min(wanted, 1.f);
}

Colour faded(Colour text, float wanted) {
  return text.scaled(legible_opacity(text, wanted));
}

}
