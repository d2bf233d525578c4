/*
 * Converts colours between sRGB, Lab, Oklab and HSL, and builds tints, surfaces and blends from
 * these conversions. The steps work on float channels that may leave 0 to 255 on the way, and
 * opaque() or a clamp brings them back to bytes at the end. Nothing here keeps state, so each
 * result depends on the arguments alone.
 */
#include "style/colour_math.h"

#include <algorithm>
#include <cmath>

namespace colour_math {
namespace {

constexpr float WHITE_X = 0.95047f;  // daylight; its Y is 1
constexpr float WHITE_Z = 1.08883f;

// Undoes the sRGB gamma: 0 to 255 becomes 0 to 1. The threshold is a parameter because luminance()
// uses 0.03928 and the conversions use 0.04045.
float to_linear(float channel, float threshold) {
  const float v = channel / 255;
  return v <= threshold ? v / 12.92f : std::pow((v + 0.055f) / 1.055f, 2.4f);
}

// Doesn't clamp. A negative value takes the straight branch, so pow never gets a negative base.
float from_linear(float v, float threshold) {
  return 255 * (v <= threshold ? 12.92f * v : 1.055f * std::pow(v, 1 / 2.4f) - 0.055f);
}

// A cube root with a straight line near black. Both branches give about 0.2069 at the threshold,
// which is where lab_curve_back switches.
float lab_curve(float t) {
  return t > 0.008856452f ? std::cbrt(t) : t / 0.12841855f + 0.13793103f;
}

float lab_curve_back(float t) {
  return t > 0.20689654f ? t * t * t : (t - 0.13793103f) * 0.12841855f;
}

// Cubing undoes the cube roots of rgb_to_oklab. The result isn't clamped.
Channels oklab_to_rgb(Channels lab) {
  const auto cube = [](float v) { return v * v * v; };
  const float l = cube(lab.a + 0.39633778f * lab.b + 0.21580376f * lab.c);
  const float m = cube(lab.a - 0.105561346f * lab.b - 0.06385417f * lab.c);
  const float s = cube(lab.a - 0.08948418f * lab.b - 1.2914855f * lab.c);
  return {from_linear(4.0767417f * l - 3.3077116f * m + 0.23096994f * s, 0.0031308f),
          from_linear(-1.268438f * l + 2.6097574f * m - 0.34131938f * s, 0.0031308f),
          from_linear(-0.0041960864f * l - 0.7034186f * m + 1.7076147f * s, 0.0031308f)};
}

template <class Change> Channels each(Channels x, Channels y, Change change) {
  return {change(x.a, y.a), change(x.b, y.b), change(x.c, y.c)};
}

// From 1 for white to 21 for black.
float contrast_to_white(Channels rgb) {
  return 1.05f / (luminance(rgb) + 0.05f);
}

}

// The clamp has to come before the cast, since converting a float beyond the range of uint8_t is
// undefined.
Colour opaque(Channels rgb) {
  const auto byte = [](float v) { return uint8_t(std::clamp(std::round(v), 0.f, 255.f)); };
  return {byte(rgb.a), byte(rgb.b), byte(rgb.c), 255};
}

// For black, 116 × 0.13793103 is about 16, so rounding could leave the lightness just below zero
// without the max. The channels aren't clamped, which lets contrast_for_white_text go on from a
// colour that has left the RGB range.
Channels rgb_to_lab(Channels rgb) {
  const float r = to_linear(rgb.a, 0.04045f), g = to_linear(rgb.b, 0.04045f), b = to_linear(rgb.c, 0.04045f);
  const float x = lab_curve((0.4124564f * r + 0.3575761f * g + 0.1804375f * b) / WHITE_X);
  const float y = lab_curve(0.2126729f * r + 0.7151522f * g + 0.072175f * b);
  const float z = lab_curve((0.0193339f * r + 0.119192f * g + 0.9503041f * b) / WHITE_Z);
  return {std::max(116 * y - 16, 0.f), 500 * (x - y), 200 * (y - z)};
}

Channels lab_to_rgb(Channels lab) {
  const float fy = (lab.a + 16) / 116;
  const float x = WHITE_X * lab_curve_back(fy + lab.b / 500);
  const float y = lab_curve_back(fy);
  const float z = WHITE_Z * lab_curve_back(fy - lab.c / 200);
  return {from_linear(3.2404542f * x - 1.5371385f * y - 0.4985314f * z, 0.00304f),
          from_linear(-0.969266f * x + 1.8760108f * y + 0.041556f * z, 0.00304f),
          from_linear(0.0556434f * x - 0.2040259f * y + 1.0572252f * z, 0.00304f)};
}

Channels rgb_to_oklab(Channels rgb) {
  const auto linear = [](float v) { return to_linear(std::clamp(v, 0.f, 255.f), 0.04045f); };
  const float r = linear(rgb.a), g = linear(rgb.b), b = linear(rgb.c);
  const float l = std::cbrt(0.41222146f * r + 0.53633255f * g + 0.05144599f * b);
  const float m = std::cbrt(0.2119035f * r + 0.6806995f * g + 0.10739696f * b);
  const float s = std::cbrt(0.08830246f * r + 0.28171885f * g + 0.6299787f * b);
  return {0.21045426f * l + 0.7936178f * m - 0.004072047f * s, 1.9779985f * l - 2.4285922f * m + 0.4505937f * s,
          0.025904037f * l + 0.78277177f * m - 0.80867577f * s};
}

// Grey returns early because the hue and saturation would divide by a range of 0.
Channels rgb_to_hsl(Channels rgb) {
  const float r = rgb.a / 255, g = rgb.b / 255, b = rgb.c / 255;
  const float max = std::max({r, g, b}), min = std::min({r, g, b}), range = max - min;
  const float lightness = (max + min) / 2;
  if (range == 0) return {0, 0, lightness};

  const float saturation = range / (lightness < 0.5f ? max + min : 2 - max - min);
  // The hue in sixths of the circle, counted from the strongest channel. It is negative for a red
  // with more blue than green: 255, 0, 128 gives about -0.5, so -30 degrees, which the next line
  // turns into 330.
  const float sixth = r == max ? (g - b) / range : g == max ? (b - r) / range + 2 : (r - g) / range + 4;
  return {std::fmod(60 * sixth + 360, 360.f), saturation, lightness};
}

Channels hsl_to_rgb(Channels hsl) {
  const auto [hue, saturation, lightness] = hsl;
  if (saturation == 0) return {lightness * 255, lightness * 255, lightness * 255};

  const float high = lightness < 0.5f ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
  const float low = 2 * lightness - high;
  // Takes a place on the colour circle in turns. The floor wraps values below 0 or above 1, which
  // the shifts of a third for red and blue produce.
  const auto channel = [&](float turn) {
    turn -= std::floor(turn);
    if (turn < 1 / 6.f) return 255 * (low + (high - low) * 6 * turn);
    if (turn < 1 / 2.f) return 255 * high;
    if (turn < 2 / 3.f) return 255 * (low + (high - low) * (2 / 3.f - turn) * 6);
    return 255 * low;
  };
  return {channel(hue / 360 + 1 / 3.f), channel(hue / 360), channel(hue / 360 - 1 / 3.f)};
}

float luminance(Channels rgb) {
  const auto linear = [](float v) { return to_linear(std::clamp(v, 0.f, 255.f), 0.03928f); };
  return 0.2126f * linear(rgb.a) + 0.7152f * linear(rgb.b) + 0.0722f * linear(rgb.c);
}

// Alpha is mixed too. Adding 0.5 before the cast rounds: half way from 0 to 255 gives 128.
Colour mix(Colour from, Colour to, float share) {
  const auto channel = [share](uint8_t a, uint8_t b) {
    return uint8_t(std::clamp(float(a) * (1 - share) + float(b) * share + 0.5f, 0.f, 255.f));
  };
  return {channel(from.r, to.r), channel(from.g, to.g), channel(from.b, to.b), channel(from.a, to.a)};
}

// The pane's channels are added as they are, so they must already be multiplied by its alpha. A
// channel of 100 at alpha 128 over 200 gives 100 + 99.6, rounded to 200.
Colour over(Colour pane, Colour ground) {
  const float shines_through = 1 - float(pane.a) / 255;
  const auto mix = [&](uint8_t top, uint8_t below) {
    return uint8_t(std::min(float(top) + float(below) * shines_through + 0.5f, 255.f));
  };
  return {mix(pane.r, ground.r), mix(pane.g, ground.g), mix(pane.b, ground.b), 255};
}

// Only the hue of the input counts. Greys have hue 0 and so give a red tint.
Colour hue_tint(uint32_t rgb, bool dark) {
  return opaque(hsl_to_rgb({rgb_to_hsl(channels_of(rgb)).a, 1, dark ? 0.051f : 0.9f}));
}

// Averages both colours in Lab, then keeps the hue and saturation and limits the lightness: at
// most 0.1 if dark, at least 0.8 if light. An average of 0.5 thus becomes 0.1 or 0.8.
Colour theme_surface(uint32_t primary, uint32_t accent, bool dark) {
  const auto average = [](float x, float y) { return (x + y) / 2; };
  const Channels lab = each(rgb_to_lab(channels_of(primary)), rgb_to_lab(channels_of(accent)), average);
  Channels hsl = rgb_to_hsl(channels_of(opaque(lab_to_rgb(lab))));
  const float lightness = std::round(hsl.c * 100) / 100;
  hsl.c = dark ? std::clamp(lightness, 0.f, 0.1f) : std::clamp(lightness, 0.8f, 1.f);
  return opaque(hsl_to_rgb(hsl));
}

Colour mix_toward(Colour colour, bool dark, float amount) {
  const Channels from = channels_of(colour);
  const Channels target = channels_of(dark ? 0x000000 : 0xFFFFFF);
  // The weights add up to less than 1, and the last line fills the rest with the original colour.
  // For an amount of 0.5 they are 0.3 and 0.5: the Oklab mix has 37.5% of the target and counts
  // for 0.8 of the result. Even an amount of 1 keeps 40% of the original.
  const float of_target = 0.6f * amount, of_colour = 1 - amount, both = of_target + of_colour;
  const Channels mixed = oklab_to_rgb(each(rgb_to_oklab(target), rgb_to_oklab(from),
                                           [&](float t, float c) { return (of_target * t + of_colour * c) / both; }));
  return opaque(each(from, mixed, [&](float c, float m) { return c * (1 - both) + m * both; }));
}

// Shifts the Lab lightness by 18 at a time, darker while the contrast to white is below 7 and
// lighter while it is above 10. Black goes from 21 to about 14, then stops at about 7.5. The limit
// on steps makes sure that the loop ends.
Colour contrast_for_white_text(uint32_t rgb) {
  Channels colour = channels_of(rgb);
  for (int step = 0; step < 100; ++step) {
    const float contrast = contrast_to_white(colour);
    if (7 <= contrast && contrast <= 10) break;
    Channels lab = rgb_to_lab(colour);
    lab.a += contrast < 7 ? -18 : 18;
    colour = lab_to_rgb(lab);
  }
  return opaque(colour);
}

}
