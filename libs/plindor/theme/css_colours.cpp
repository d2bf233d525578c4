/*
 * Turns the text of a CSS colour into four bytes, or into nothing if it isn't understood.
 * parse_color resolves calc(), trims and lowers the text, then chooses by its shape: "#" goes to
 * hexadecimal, three names are answered directly, and a pair of brackets goes to functional. The
 * helpers compare with lower-case names and units, so they rely on that preparation.
 */
#include "plindor/theme/css_colours.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "plindor/decimal.h"
#include "plindor/theme/css_calc.h"

namespace plindor::theme {
namespace {

uint8_t byte_of(double level) {
  // Clamped before the cast, because converting a double outside the range of the type is
  // undefined: 300 becomes 255 and -5 becomes 0.
  return uint8_t(std::round(std::clamp(level, 0.0, 255.0)));
}

std::optional<Rgba> hexadecimal(std::string_view digits) {
  if (digits.size() != 3 && digits.size() != 4 && digits.size() != 6 && digits.size() != 8) return std::nullopt;
  const size_t width = digits.size() < 6 ? 1 : 2;
  // Alpha starts out opaque for the lengths that have no digits for it.
  uint8_t channels[] = {0, 0, 0, 255};
  for (size_t i = 0; i < digits.size() / width; ++i) {
    const char* start = digits.data() + i * width;
    // All digits of the channel must be read; for "1g" from_chars stops after the first, and the
    // colour is refused.
    if (std::from_chars(start, start + width, channels[i], 16).ptr != start + width) return std::nullopt;
    // Doubles a single digit: 17 is 0x11, so "f" becomes 255 and "8" becomes 136, or 0x88.
    if (width == 1) channels[i] *= 17;
  }
  return Rgba{channels[0], channels[1], channels[2], channels[3]};
}

// The unit is optional, so callers that treat percentages differently look at the text again.
std::optional<double> number_before(std::string_view unit, std::string_view text) {
  while (text.ends_with(unit)) text.remove_suffix(unit.size());
  return read_decimal(text);
}

std::optional<uint8_t> rgb_channel(std::string_view text) {
  const auto number = number_before("%", text);
  if (!number) return std::nullopt;
  // 20% becomes 51, just like a plain 51.
  return byte_of(text.ends_with('%') ? *number * 2.55 : *number);
}

std::optional<uint8_t> alpha_channel(std::string_view text) {
  const auto number = number_before("%", text);
  if (!number) return std::nullopt;
  // A plain number runs from 0 to 1 here, so "0.5" and "50%" both give 128.
  return byte_of((text.ends_with('%') ? *number / 100 : *number) * 255);
}

// With or without its percent sign.
std::optional<double> hsl_fraction(std::string_view text) {
  const auto number = number_before("%", text);
  if (!number) return std::nullopt;
  return std::clamp(*number / 100, 0.0, 1.0);
}

// The conversion of CSS Color Level 3.
Rgba hsl_to_rgb(double degrees, double saturation, double lightness, uint8_t alpha) {
  // `high` and `low` are the largest and smallest channel. Without saturation both equal the
  // lightness, which gives grey.
  const double high = lightness < 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
  const double low = 2 * lightness - high;
  const auto channel = [&](double shift) {
    double turn = std::fmod(degrees, 360) / 360 + shift;
    // Brings the turn back into the range from 0 to 1, also for a negative hue: -1/3 becomes 2/3.
    turn -= std::floor(turn);
    // Climbs from 0 to 1 in the first sixth of the turn, stays there until the half and falls back
    // to 0 at two thirds. For hue 0 the red channel reads it at 1/3 and gets 1, while green at 0
    // gets 0.
    const double rise = std::clamp(std::min(turn, 2.0 / 3 - turn) * 6, 0.0, 1.0);
    return byte_of((low + (high - low) * rise) * 255);
  };
  return {channel(1.0 / 3), channel(0), channel(-1.0 / 3), alpha};
}

std::optional<Rgba> functional(std::string_view name, std::string arguments) {
  // Makes "1, 2, 3" and "1 2 3 / 50%" alike, so both syntaxes are split into words the same way.
  std::ranges::replace_if(arguments, [](char letter) { return letter == ',' || letter == '/'; }, ' ');
  const auto pieces = text::words(arguments);
  if (pieces.size() < 3) return std::nullopt;
  // Three values mean an opaque colour; a fourth one must be a readable alpha.
  const auto alpha = pieces.size() == 3 ? 255 : alpha_channel(pieces[3]);
  if (!alpha) return std::nullopt;
  if (name == "rgb" || name == "rgba") {
    const auto red = rgb_channel(pieces[0]), green = rgb_channel(pieces[1]), blue = rgb_channel(pieces[2]);
    if (red && green && blue) return Rgba{*red, *green, *blue, *alpha};
  } else if (name == "hsl" || name == "hsla") {
    const auto hue = number_before("deg", pieces[0]);
    const auto saturation = hsl_fraction(pieces[1]), lightness = hsl_fraction(pieces[2]);
    if (hue && saturation && lightness) return hsl_to_rgb(*hue, *saturation, *lightness, *alpha);
  }
  return std::nullopt;
}

}

std::optional<Rgba> parse_color(std::string_view value) {
  constexpr size_t LONGEST = 1024;
  // Checked first, so that resolve_calc never has to work through a longer text.
  if (value.size() > LONGEST) return std::nullopt;
  const std::string colour = text::lower(text::trim(resolve_calc(value)));
  if (colour.starts_with('#')) return hexadecimal(std::string_view(colour).substr(1));
  if (colour == "white") return Rgba{255, 255, 255};
  if (colour == "black") return Rgba{};
  if (colour == "transparent") return Rgba{.alpha = 0};
  const size_t open = colour.find('('), close = colour.rfind(')');
  // Without an opening bracket `open` is npos, which is greater than any position, so the second
  // test covers that case too.
  if (close == colour.npos || close < open) return std::nullopt;
  return functional(std::string_view(colour).substr(0, open), colour.substr(open + 1, close - open - 1));
}

}
