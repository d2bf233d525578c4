/*
 * Holds the built-in themes and turns them into palettes, which can then be altered by a CSS theme
 * or by lower saturation. Each of these steps takes a palette by value and returns the changed
 * one, so they can be chained. Nothing is shown until the result goes to set_current(), which
 * replaces the one palette that current() refers to. The list of slots serves both alterations: it
 * names the colours a CSS theme may set, and it is the main part of what desaturation covers.
 */
#include "style/palette.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "style/accent.h"
#include "style/colour_math.h"

namespace palette {
namespace {

// The differences between the built-in themes: solid colours as 0xRRGGBB, translucent ones as their alpha.
struct Theme {
  std::string_view name;
  bool light = false;
  uint32_t bg_primary, bg_secondary, bg_secondary_alt, bg_tertiary, bg_floating, bg_window, input_bg;
  uint32_t text_normal, text_muted, text_faint, text_link;
  uint32_t header_primary, header_secondary, interactive_normal, interactive_hover;
  uint32_t danger_text, green_bg, green_text;
  uint32_t code_colours[12];
  // Alphas for rows and quiet fills. A theme that leaves them out, like the first one below, gets
  // these defaults.
  uint8_t selected = 41, pressed = 51, resting = 10;
};

// The first entry is also the fallback for unknown names, so the order matters.
constexpr Theme THEMES[] = {
    {
        .name = "dark",
        .bg_primary = 0x191715,
        .bg_secondary = 0x110F0E,
        .bg_secondary_alt = 0x201D1B,
        .bg_tertiary = 0x110F0E,
        .bg_floating = 0x2B2824,
        .bg_window = 0x26231F,
        .input_bg = 0x221F1C,
        .text_normal = 0xEEE9E4,
        .text_muted = 0x9D958D,
        .text_faint = 0x877F78,
        .text_link = 0xF2945C,
        .header_primary = 0xFBF7F3,
        .header_secondary = 0xB6AEA6,
        .interactive_normal = 0xB6AEA6,
        .interactive_hover = 0xFBF7F3,
        .danger_text = 0xF87E7A,
        .green_bg = 0x0D2A23,
        .green_text = 0x9FE0CD,
        .code_colours = {0xE8E8EC, 0xFFADAA, 0xFFA5E9, 0xB1C0FF, 0x9DC6FA, 0xF6B463, 0xF2B696, 0x93D0A6, 0xF6B463,
                         0xAEAEB6, 0x98D4AA, 0xFFADAA},
    },
    {
        .name = "light",
        .light = true,
        .bg_primary = 0xFBFAF9,
        .bg_secondary = 0xECEBE9,
        .bg_secondary_alt = 0xF4F2F0,
        .bg_tertiary = 0xECEBE9,
        .bg_floating = 0xFFFFFF,
        .bg_window = 0xFFFFFF,
        .input_bg = 0xF1EFED,
        .text_normal = 0x2B2622,
        .text_muted = 0x6E665F,
        .text_faint = 0x6A625B,
        .text_link = 0xB04A1C,
        .header_primary = 0x1E1A17,
        .header_secondary = 0x59524C,
        .interactive_normal = 0x59524C,
        .interactive_hover = 0x1E1A17,
        .danger_text = 0xB92733,
        .green_bg = 0xCDEEE4,
        .green_text = 0x0B4636,
        .code_colours = {0x282630, 0x7B1926, 0x711A5E, 0x303783, 0x0D3E7F, 0x63330F, 0x6D2A10, 0x0B4A2A, 0x63330F,
                         0x4D4C57, 0x0A4427, 0x731623},
        .selected = 41,
        .pressed = 61,
        .resting = 51,
    },
    {
        .name = "ash",
        .bg_primary = 0x323339,
        .bg_secondary = 0x2C2D32,
        .bg_secondary_alt = 0x36373E,
        .bg_tertiary = 0x2C2D32,
        .bg_floating = 0x3C3D45,
        .bg_window = 0x393A41,
        .input_bg = 0x393A41,
        .text_normal = 0xF3F3F4,
        .text_muted = 0xABACB2,
        .text_faint = 0x999AA1,
        .text_link = 0x76AFF6,
        .header_primary = 0xFFFFFF,
        .header_secondary = 0xC5C6CA,
        .interactive_normal = 0xC5C6CA,
        .interactive_hover = 0xFFFFFF,
        .danger_text = 0xFFA09B,
        .green_bg = 0x00431E,
        .green_text = 0xC1FCD1,
        .code_colours = {0xFDFDFF, 0xFECAC9, 0xFEC5F1, 0xC9D4FF, 0xBCD8FF, 0xFECF83, 0xFBCDB7, 0xADE3BD, 0xFECF83,
                         0xC2C2C9, 0xB0E5C0, 0xFECAC9},
    },
    {
        .name = "onyx",
        .bg_primary = 0x000000,
        .bg_secondary = 0x000000,
        .bg_secondary_alt = 0x000000,
        .bg_tertiary = 0x000000,
        .bg_floating = 0x121214,
        .bg_window = 0x0A0A0C,
        .input_bg = 0x101013,
        .text_normal = 0xD4D5D8,
        .text_muted = 0x81828A,
        .text_faint = 0x7A7B83,
        .text_link = 0x2781E7,
        .header_primary = 0xDCDCDF,
        .header_secondary = 0x96979E,
        .interactive_normal = 0x96979E,
        .interactive_hover = 0xDCDCDF,
        .danger_text = 0xEB5F5E,
        .green_bg = 0x001002,
        .green_text = 0x7ECB94,
        .code_colours = {0xD3D4D9, 0xFA9694, 0xFF84DF, 0x9AACFE, 0x82B4F6, 0xE4A65D, 0xE8A17C, 0x7FC094, 0xE4A65D,
                         0xA0A1A9, 0x82C296, 0xFA9694},
        .selected = 51,
        .pressed = 61,
        .resting = 41,
    },
};

constexpr uint32_t DANGER = 0xE5484D;

constexpr Colour solid(uint32_t rgb) {
  // The casts keep the lowest eight bits of each shift: 0xE5484D gives 229, 72, 77.
  return {uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb), 255};
}

// Expands the short description into a full palette. Some colours have no entry of their own in
// Theme: the active state reuses the hover colour, and the alpha of interactive_muted is derived
// from the pressed one, 51 + 38 = 89 for the dark theme. That sum must stay below 256.
Palette build(const Theme& theme) {
  // The initializers must follow the order in which Palette declares its members. Translucent
  // colours written out here, like bg_mentioned, are premultiplied, so no channel exceeds the
  // alpha.
  Palette palette{
      .light = theme.light,
      .bg_primary = solid(theme.bg_primary),
      .bg_secondary = solid(theme.bg_secondary),
      .bg_secondary_alt = solid(theme.bg_secondary_alt),
      .bg_tertiary = solid(theme.bg_tertiary),
      .bg_floating = solid(theme.bg_floating),
      .bg_window = solid(theme.bg_window),
      .bg_hover = faint(31),
      .bg_selected = faint(theme.selected),
      .bg_message_hover = faint(15),
      .bg_mentioned = {24, 10, 4, 31},
      .input_bg = solid(theme.input_bg),
      .muted_fill = {faint(theme.selected), faint(theme.pressed), faint(theme.resting)},
      .border = faint(31),
      .text_normal = solid(theme.text_normal),
      .text_muted = solid(theme.text_muted),
      .text_faint = solid(theme.text_faint),
      .text_link = solid(theme.text_link),
      .header_primary = solid(theme.header_primary),
      .header_secondary = solid(theme.header_secondary),
      .interactive_normal = solid(theme.interactive_normal),
      .interactive_hover = solid(theme.interactive_hover),
      .interactive_active = solid(theme.interactive_hover),
      .interactive_muted = faint(uint8_t(theme.pressed + 38)),
      .accent = ACCENT,
      .danger = solid(DANGER),
      .danger_text = solid(theme.danger_text),
      .green_bg = solid(theme.green_bg),
      .green_text = solid(theme.green_text),
      .dim = black(255),
  };
  // An array can't be initialized from converted elements above, so the code colours are filled in
  // afterwards.
  std::ranges::transform(theme.code_colours, palette.code_colours, solid);
  return palette;
}

// The colours that a CSS theme may replace. Surfaces stay opaque, since others are drawn over them: if the theme gives
// one a translucent colour, that is mixed with the surface beneath, which is earlier in the list.
struct Slot {
  std::string_view name;
  Colour Palette::* colour;
  // Also tells with_slots() whether the result has to be opaque. A null pointer lets the colour
  // keep its alpha.
  Colour Palette::* beneath = nullptr;  // only for surfaces; the lowest names itself
};
// A surface must come after the one it names as beneath, or it would be mixed with the built-in
// colour instead of the replaced one. For example, bg_secondary_alt needs bg_secondary to be
// final.
constexpr Slot SLOTS[] = {
    {"bg_tertiary", &Palette::bg_tertiary, &Palette::bg_tertiary},
    {"bg_primary", &Palette::bg_primary, &Palette::bg_tertiary},
    {"bg_secondary", &Palette::bg_secondary, &Palette::bg_tertiary},
    {"bg_secondary_alt", &Palette::bg_secondary_alt, &Palette::bg_secondary},
    {"bg_floating", &Palette::bg_floating, &Palette::bg_primary},
    {"input_bg", &Palette::input_bg, &Palette::bg_primary},
    {"bg_hover", &Palette::bg_hover},
    {"bg_selected", &Palette::bg_selected},
    {"bg_message_hover", &Palette::bg_message_hover},
    {"bg_mentioned", &Palette::bg_mentioned},
    {"text_normal", &Palette::text_normal},
    {"text_muted", &Palette::text_muted},
    {"header_primary", &Palette::header_primary},
    {"header_secondary", &Palette::header_secondary},
    {"interactive_normal", &Palette::interactive_normal},
    {"interactive_hover", &Palette::interactive_hover},
    {"interactive_active", &Palette::interactive_active},
    {"interactive_muted", &Palette::interactive_muted},
    {"text_link", &Palette::text_link},
    {"accent", &Palette::accent},
    {"danger", &Palette::danger},
};

Colour premultiplied(Colour colour) {
  // Rounds channel * alpha / 255 to the nearest integer without floating point. For 255 at alpha
  // 51 that is (26010 + 255) / 510 = 51.
  const auto times = [&](uint8_t channel) { return uint8_t((channel * colour.a * 2 + 255) / 510); };
  return {times(colour.r), times(colour.g), times(colour.b), colour.a};
}

float to_linear(uint8_t byte) {
  // The sRGB transfer curve with its constants multiplied by 255, so that it takes bytes directly:
  // 14.025 is 255 * 0.055, and 3294.6 is 255 * 12.92.
  return byte <= 10 ? byte / 3294.6f : std::pow((byte + 14.025f) / 269.025f, 2.4f);
}

uint8_t to_byte(float linear) {
  // Out-of-range values have to be caught before the cast, since converting a float that doesn't
  // fit into a byte is undefined.
  if (linear <= 0) return 0;
  if (linear > 1) return 255;
  return uint8_t(std::round(linear <= 0.0031308f ? 3294.6f * linear : 269.025f * std::pow(linear, 1 / 2.4f) - 14.025f));
}

// The alpha was multiplied in linear light, so it must be divided out there, too.
Colour desaturate(Colour colour, float saturation) {
  // Avoids the division by an alpha of zero below.
  if (colour.a == 0) return {};
  const float alpha = float(colour.a) / 255;
  const auto bare = [&](uint8_t channel) { return float(to_byte(to_linear(channel) / alpha)); };
  const float r = bare(colour.r), g = bare(colour.g), b = bare(colour.b);
  // The weights add up to 1, so a colour that is grey already stays the same.
  const float grey = 0.299f * r + 0.587f * g + 0.114f * b;
  const auto fade = [&](float channel) {
    // Moves the channel towards the grey value. With 229, 72, 77 the grey is about 119.5, and a
    // saturation of 0.5 gives 174, 96, 98. As long as the saturation is between 0 and 1, the
    // result lies between the channel and the grey and fits into a byte.
    const auto faded = uint8_t(std::round((channel - grey) * saturation + grey));
    return colour.a == 255 ? faded : to_byte(to_linear(faded) * alpha);
  };
  return {fade(r), fade(g), fade(b), colour.a};
}

Palette& shown_palette() {
  // Built at the first use, so a palette is there even if set_current() was never called.
  static Palette palette = for_theme("dark");
  return palette;
}

}

Palette for_theme(std::string_view name) {
  // The comparison is exact, including case: "Light" and an empty name both end up with the first
  // theme.
  const auto theme = std::ranges::find(THEMES, name, &Theme::name);
  return build(theme == std::end(THEMES) ? THEMES[0] : *theme);
}

// The map holds colours with plain, not premultiplied, alpha. Names that aren't in SLOTS are
// ignored, and slots that the map lacks keep their colour.
Palette with_slots(Palette palette, const std::map<std::string, Colour>& slots) {
  for (const Slot& slot : SLOTS) {
    const auto found = slots.find(std::string(slot.name));
    if (found == slots.end()) continue;
    const Colour colour = premultiplied(found->second);
    // Reads the surface beneath from the palette being changed, so it sees replacements made
    // earlier in this loop. The lowest surface is mixed with its own built-in colour. A fully
    // transparent surface becomes equal to the one beneath.
    palette.*slot.colour = slot.beneath ? colour_math::over(colour, palette.*slot.beneath) : colour;
  }
  return palette;
}

Palette desaturated(Palette palette, float saturation) {
  // desaturate() relies on this range for its conversion to bytes.
  saturation = std::clamp(saturation, 0.f, 1.f);
  for (const Slot& slot : SLOTS) palette.*slot.colour = desaturate(palette.*slot.colour, saturation);
  // These three aren't open to CSS themes, so the loop over the slots doesn't reach them. Colours
  // in neither list, such as the code colours and danger_text, keep their saturation.
  for (const auto colour : {&Palette::text_faint, &Palette::border, &Palette::bg_window})
    palette.*colour = desaturate(palette.*colour, saturation);
  return palette;
}

const Palette& current() {
  return shown_palette();
}

void set_current(Palette palette) {
  // Assigns into the same object, so references from current() stay valid and show the new
  // colours.
  shown_palette() = std::move(palette);
}

}
