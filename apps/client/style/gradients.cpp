/*
 * Colours a Palette after a gradient, which is either one of the numbered presets or a list of
 * colours with an angle and a strength. Both ways choose a hue by luminance, blend it into the
 * surface and text colours with tint(), store the gradient, and set the dimming that goes over it.
 * The palette is taken by value and returned, so the caller's own stays as it was. palette.light
 * must be right beforehand, since it decides between the light and the dark formulas.
 */
#include "style/gradients.h"

#include <algorithm>
#include <charconv>

#include "style/colour_math.h"

namespace palette {
namespace {

using colour_math::Channels;

// Each stop is a colour and its position in percent, in rising order. The first and last stops
// also determine the tint in with_preset(), so changing them changes more than the gradient.
constexpr PresetStop MINT_APPLE[] = {{0x56B69F, 6.15f}, {0x63BC61, 48.7f}, {0x9ECA67, 93.07f}};
constexpr PresetStop CITRUS_SHERBERT[] = {{0xF3B336, 31.1f}, {0xEE8558, 67.09f}};
constexpr PresetStop RETRO_RAINCLOUD[] = {
    {0x3A7CA1, 5.64f}, {0x7F7EB9, 26.38f}, {0x7F7EB9, 49.92f}, {0x3A7CA1, 73.12f}};
constexpr PresetStop HANAMI[] = {{0xEFAAB3, 3.56f}, {0xEFD696, 35.49f}, {0xA6DAA2, 68.78f}};
constexpr PresetStop SUNRISE[] = {{0x9F4175, 8.62f}, {0xC49064, 48.07f}, {0xA6953D, 76.04f}};
constexpr PresetStop COTTON_CANDY[] = {{0xF4ABB8, 8.5f}, {0xB1C2FC, 94.28f}};
constexpr PresetStop LOFI_VIBES[] = {{0xA4C0F7, 7.08f}, {0xA9E4E8, 34.94f}, {0xB0E2B8, 65.12f}, {0xCFDFA2, 96.23f}};
constexpr PresetStop DESERT_KHAKI[] = {{0xE7DBD0, 12.92f}, {0xDFD0B2, 32.92f}, {0xE0D6A3, 52.11f}};
constexpr PresetStop SUNSET[] = {{0x48288C, 27.57f}, {0xDB7F4B, 71.25f}};
constexpr PresetStop CHROMA_GLOW[] = {
    {0x0EB5BF, 3.94f}, {0x4C0CE0, 26.1f}, {0xA308A7, 39.82f}, {0x9A53FF, 56.89f}, {0x218BE0, 76.45f}};
constexpr PresetStop FOREST[] = {
    {0x142215, 11.2f}, {0x2D4D39, 29.93f}, {0x454C32, 48.64f}, {0x5A7C58, 67.85f}, {0xA98E4B, 83.54f}};
constexpr PresetStop CRIMSON_MOON[] = {{0x950909, 16.17f}, {0x000000, 72}};
constexpr PresetStop MIDNIGHT_BLURPLE[] = {{0x5348CA, 11.21f}, {0x140730, 61.92f}};
constexpr PresetStop MARS[] = {{0x895240, 14.61f}, {0x8F4343, 74.62f}};
constexpr PresetStop DUSK[] = {{0x665069, 12.84f}, {0x91A3D1, 85.99f}};
constexpr PresetStop UNDER_THE_SEA[] = {{0x647962, 1.91f}, {0x588575, 48.99f}, {0x6A8482, 96.35f}};
constexpr PresetStop MEMORY_LANE[] = {{0x7289DA, 4}, {0x4E5D94, 96}};
constexpr PresetStop RETRO_STORM[] = {{0x3A7CA1, 5.64f}, {0x58579A, 26.38f}, {0x58579A, 49.92f}, {0x3A7CA1, 73.12f}};
constexpr PresetStop NEON_NIGHTS[] = {{0x01A89E, 0}, {0x7D60BA, 50}, {0xB43898, 100}};
constexpr PresetStop SEPIA[] = {{0x857664, 14.14f}, {0x5B4421, 60.35f}};
constexpr PresetStop STRAWBERRY_LEMONADE[] = {{0xAF1A6C, 18.79f}, {0xC26B20, 49.76f}, {0xE7A525, 80.72f}};
constexpr PresetStop AURORA[] = {
    {0x062053, 10.39f}, {0x191FBB, 26.87f}, {0x13929A, 48.31f}, {0x218573, 64.98f}, {0x051A81, 92.5f}};
constexpr PresetStop BLURPLE_TWILIGHT[] = {{0x2C3FE7, 11.18f}, {0x261D83, 64.54f}};
constexpr PresetStop HEXAGON[] = {{0x4645FF, 0}, {0xAF01F3, 33.33f}, {0xFF6698, 66.67f}, {0xF89A03, 100}};

// The position in this table is the number in a "preset:" setting: "preset:0" is Mint Apple and
// "preset:8" is Sunset. Add new presets at the end, or existing settings will point to other
// gradients.
constexpr GradientPreset PRESETS[] = {
    {"Mint Apple", 180, true, MINT_APPLE},
    {"Citrus Sherbert", 180, true, CITRUS_SHERBERT},
    {"Retro Raincloud", 148, true, RETRO_RAINCLOUD},
    {"Hanami", 38, true, HANAMI},
    {"Sunrise", 154, true, SUNRISE},
    {"Cotton Candy", 180, true, COTTON_CANDY},
    {"LoFi Vibes", 179, true, LOFI_VIBES},
    {"Desert Khaki", 38, true, DESERT_KHAKI},
    {"Sunset", 141, false, SUNSET},
    {"Chroma Glow", 128, false, CHROMA_GLOW},
    {"Forest", 162, false, FOREST},
    {"Crimson Moon", 64, false, CRIMSON_MOON},
    {"Midnight Blurple", 48, false, MIDNIGHT_BLURPLE},
    {"Mars", 170, false, MARS},
    {"Dusk", 180, false, DUSK},
    {"Under the Sea", 179, false, UNDER_THE_SEA},
    {"Memory Lane", 180, true, MEMORY_LANE},
    {"Retro Storm", 148, false, RETRO_STORM},
    {"Neon Nights", 180, false, NEON_NIGHTS},
    {"Sepia", 69, false, SEPIA},
    {"Strawberry Lemonade", 161, false, STRAWBERRY_LEMONADE},
    {"Aurora", 239, false, AURORA},
    {"Blurple Twilight", 47, false, BLURPLE_TWILIGHT},
    {"Hexagon", 135, false, HEXAGON},
};

// tint() changes only the colours listed here and in TEXTS. A new palette colour that should
// follow the gradient must be added to one of them.
constexpr Colour Palette::* SURFACES[] = {
    &Palette::bg_primary,  &Palette::bg_secondary, &Palette::bg_secondary_alt, &Palette::bg_tertiary,
    &Palette::bg_floating, &Palette::input_bg,     &Palette::bg_window,
};
constexpr Colour Palette::* TEXTS[] = {
    &Palette::text_normal,      &Palette::text_muted,         &Palette::header_primary,
    &Palette::header_secondary, &Palette::interactive_normal, &Palette::text_faint,
};

Colour of_hue(float hue, float saturation, float lightness) {
  return colour_math::opaque(colour_math::hsl_to_rgb({hue, saturation, lightness}));
}

float hue_of(uint32_t colour) {
  return colour_math::rgb_to_hsl(colour_math::channels_of(colour)).a;
}

float luminance_of(uint32_t colour) {
  return colour_math::luminance(colour_math::channels_of(colour));
}

// The parts are counted against 100 parts of the palette's own colour. 50 parts give a share of 50
// / 150 = 0.33, 38 parts give 38 / 138 = 0.28, and 0 parts change nothing.
void tint(Palette& palette, Colour surface, float surface_parts, Colour text, float text_parts) {
  const float surface_share = surface_parts / (100 + surface_parts);
  const float text_share = text_parts / (100 + text_parts);
  for (const auto colour : SURFACES) palette.*colour = colour_math::mix(palette.*colour, surface, surface_share);
  for (const auto colour : TEXTS) palette.*colour = colour_math::mix(palette.*colour, text, text_share);
  palette.gradient_text = Tint{text, text_share};
}

void set_dim(Palette& palette, float base, float overlay, float tinted) {
  palette.dim = palette.light ? WHITE : black(255);
  // The order matters: base, overlay, tinted. dim_alpha needs room for three values.
  std::ranges::copy(std::initializer_list{base, overlay, tinted}, palette.dim_alpha);
}

constexpr bool is_violet(float hue) {  // these look darker than they are
  return 200 <= hue && hue <= 300;
}

}

std::span<const GradientPreset> gradient_presets() {
  return PRESETS;
}

std::optional<size_t> preset_number(std::string_view setting) {
  constexpr std::string_view PREFIX = "preset:";
  size_t number = 0;
  const char* end = setting.data() + setting.size();
  if (!setting.starts_with(PREFIX)) return {};
  const auto read = std::from_chars(setting.data() + PREFIX.size(), end, number);
  // Refuses a missing number or one too large for size_t, anything after the digits, and numbers
  // past the table. "preset:7" gives 7, while "preset:", "preset:7x" and "preset:24" give nothing.
  // from_chars() accepts no leading space or plus sign.
  if (read.ec != std::errc{} || read.ptr != end || number >= std::size(PRESETS)) return {};
  return number;
}

Gradient gradient_of(const GradientPreset& preset) {
  Gradient gradient{.angle = preset.angle};
  for (const auto& [colour, percent] : preset.stops)
    gradient.stops.push_back({colour_math::from_rgb(colour), percent / 100});
  return gradient;
}

Palette with_preset(Palette palette, const GradientPreset& preset) {
  // Only the two ends of the gradient count here. The stops between them do not affect the tint.
  uint32_t darker = preset.stops.front().colour, lighter = preset.stops.back().colour;
  if (luminance_of(darker) > luminance_of(lighter)) std::swap(darker, lighter);
  // Black and greys have no hue of their own and conventionally report 0, which would read as red.
  // The other end then supplies the hue. In Crimson Moon the darker end is black, so the red end
  // is used for both.
  if (hue_of(darker) == 0) darker = lighter;

  // Text and surfaces take their hues from opposite ends. For Sunset on a dark palette, the orange
  // end 0xDB7F4B has a hue of about 22 and colours the text with lightness 0.95, while the violet
  // end 0x48288C has a hue of about 259 and colours the surfaces with lightness 0.05.
  const float text_hue = hue_of(palette.light ? darker : lighter);
  const float text_lightness =
      palette.light ? (is_violet(text_hue) ? 0.25f : 0.15f) : (is_violet(text_hue) ? 0.8f : 0.95f);
  const Colour surface = palette.light ? of_hue(hue_of(lighter), 1, 0.9f) : of_hue(hue_of(darker), 1, 0.05f);
  tint(palette, surface, 50, of_hue(text_hue, 1, text_lightness), 38);

  palette.gradient = gradient_of(preset);
  if (palette.light)
    set_dim(palette, 0.65f, 0.85f, 0.95f);
  else
    set_dim(palette, 0.7f, 0.8f, 0.65f);
  return palette;
}

Palette with_gradient(Palette palette, std::span<const uint32_t> colours, float angle, float strength) {
  // minmax() below requires at least one colour.
  if (colours.empty()) return palette;
  // `strength` is a percentage, and the formulas below expect it between 0 and 100.
  const float weakness = 100 - strength;
  const auto [darkest, lightest] = std::ranges::minmax(colours, {}, luminance_of);
  // Unlike with_preset(), this uses one hue for both surfaces and text, taken from the lightest
  // colour on a light palette and from the darkest on a dark one.
  const Channels hsl = colour_math::rgb_to_hsl(colour_math::channels_of(palette.light ? lightest : darkest));
  // The weaker the gradient, the more the surfaces are tinted. On a light palette they get 10
  // parts at strength 100 and 30 at strength 0. On a dark one they get 60 and 100 parts, which are
  // shares of 0.375 and 0.5. The lightness of the text moves a little too, from 1 down to 0.9 on a
  // dark palette.
  if (palette.light)
    tint(palette, of_hue(hsl.a, 1, 0.9f), 30 - 0.2f * strength, of_hue(hsl.a, hsl.b, 0.0005f * weakness), 40);
  else
    tint(palette, of_hue(hsl.a, 1, 0.05f), 0.4f * weakness + 60, of_hue(hsl.a, hsl.b, 1 - 0.001f * weakness), 30);

  Gradient gradient{.angle = angle};
  // Spreads the colours evenly from 0 to 1, so three of them land on 0, 0.5 and 1. The max()
  // prevents a division by zero when there is only one.
  for (size_t i = 0; i < colours.size(); ++i)
    gradient.stops.push_back(
        {colour_math::from_rgb(colours[i]), float(i) / float(std::max<size_t>(colours.size() - 1, 1))});
  // A single colour is repeated at the far end, so that the gradient has two stops.
  if (colours.size() == 1) gradient.stops.push_back({gradient.stops.front().colour, 1});
  palette.gradient = std::move(gradient);

  // Runs from 0.3 at strength 100 to 1 at strength 0. At 1 the formulas below give the same values
  // as with_preset(), such as 0.28 + 0.42 = 0.7 for the dark base. At 0.3 that base falls to about
  // 0.5, so a stronger gradient is dimmed less.
  const float w = (0.7f * weakness + 30) / 100;
  if (palette.light)
    set_dim(palette, 0.325f * w + 0.325f, 0.34f * w + 0.51f, 0.95f * (0.2f * w + 0.8f));
  else
    set_dim(palette, 0.28f * w + 0.42f, 0.32f * w + 0.48f, 0.26f * w + 0.39f);
  return palette;
}

}
