/*
 * Checks the colour code from built-in themes to single colour formulas. Most cases start from
 * for_theme(), apply one change and compare the result with exact colours or with a least
 * contrast. None of them calls set_current(), so the cases share no state and can run in any
 * order. Expected values were chosen so that they can be recomputed by hand from the constants in
 * the style code.
 */
#include <doctest/doctest.h>

#include "style/colour_math.h"
#include "style/gradients.h"
#include "style/legible.h"
#include "style/palette.h"

using namespace palette;

TEST_CASE("palette: themes by name") {
  // Names are case-sensitive, so this one is unknown and gives the default theme.
  CHECK(for_theme("Light") == for_theme("dark"));
  CHECK(for_theme("").bg_primary == Colour{0x19, 0x17, 0x15, 255});
  CHECK(for_theme("light").light);
  // The alpha is the theme's pressed value plus 38: 61 + 38 = 99, or 0x63.
  CHECK(for_theme("onyx").interactive_muted == Colour{0x3D, 0x3A, 0x38, 0x63});
  CHECK(for_theme("dark").border == Colour{0x13, 0x12, 0x11, 0x1F});
}

TEST_CASE("palette: a CSS theme replaces single colours, and its translucent surfaces are mixed with those beneath") {
  const Palette themed = with_slots(for_theme("dark"), {{"bg_tertiary", {0, 0, 100, 255}},
                                                        {"bg_primary", {255, 255, 255, 51}},
                                                        {"input_bg", {0, 0, 0, 0}},
                                                        {"bg_hover", {255, 0, 0, 128}},
                                                        {"x", {}}});
  // White at alpha 51 is a fifth: each channel gets 51 from it, and blue adds four fifths of the
  // 100 beneath, 51 + 80 = 131.
  CHECK(themed.bg_primary == Colour{51, 51, 131, 255});
  // Fully transparent, so the surface beneath shows unchanged.
  CHECK(themed.input_bg == themed.bg_primary);
  // Not a surface: it stays translucent and is only premultiplied.
  CHECK(themed.bg_hover == Colour{128, 0, 0, 128});
  CHECK(themed.text_normal == for_theme("dark").text_normal);
}

TEST_CASE("palette: a theme that paints texts like their ground stays readable, and others keep their colours") {
  const Palette dark = for_theme("dark");
  CHECK(with_visible_texts(dark) == dark);
  CHECK(with_visible_texts(for_theme("light")) == for_theme("light"));
  // A dark, a light and a middle grey, so that texts have to be lightened in some rounds and
  // darkened in another. White captions vanish only on the grey of 250, where the accent must
  // change.
  for (const Colour one : {Colour{16, 16, 16, 255}, Colour{250, 250, 250, 255}, Colour{120, 120, 120, 255}}) {
    std::map<std::string, Colour> slots;
    for (const char* slot :
         {"bg_primary", "bg_secondary", "text_normal", "header_primary", "interactive_normal", "accent"})
      slots.emplace(slot, one);
    const Palette shown = with_visible_texts(with_slots(dark, slots));
    // The interactive colour is corrected against bg_secondary, but both grounds are equal here,
    // so the check against bg_primary holds for it too.
    for (const Colour text : {shown.text_normal, shown.header_primary, shown.interactive_normal})
      CHECK(contrast(text, shown.bg_primary) >= LEAST_CONTRAST);
    CHECK(contrast(WHITE, shown.accent) >= 1.5f);
  }
}

TEST_CASE("palette: less saturation goes down to grey and spares code colours") {
  const Palette dark = for_theme("dark");
  const Palette same = desaturated(dark, 1);
  const Palette grey = desaturated(dark, 0);
  CHECK(same.accent == dark.accent);
  CHECK(same.text_link == dark.text_link);
  CHECK(grey.accent.r == grey.accent.g);
  CHECK(grey.accent.g == grey.accent.b);
  CHECK(grey.border.a == dark.border.a);
  // Even at zero saturation the code colours must keep their hues, since these tell the kinds of
  // tokens apart.
  CHECK(std::ranges::equal(grey.code_colours, dark.code_colours));
}

TEST_CASE("gradients: a preset tints the theme") {
  // Numbers count from 0, so 23 is the last of 24 presets and 24 is refused.
  REQUIRE(preset_number("preset:23") == 23);
  CHECK_FALSE(preset_number("preset:24"));
  CHECK_FALSE(preset_number("preset:"));
  CHECK_FALSE(preset_number("dark"));

  const Palette mint = with_preset(for_theme("light"), gradient_presets()[0]);
  REQUIRE(mint.gradient);
  CHECK(mint.gradient->angle == 180);
  // Presets give their stops in percent, the palette's gradient as fractions of 1.
  CHECK(mint.gradient->stops[1].at == doctest::Approx(0.487));
  CHECK(mint.dim == WHITE);
  CHECK(mint.dim_alpha[2] == 0.95f);
  CHECK(mint.bg_primary != for_theme("light").bg_primary);
}

TEST_CASE("gradients: the user's own colours") {
  const Palette dark = for_theme("dark");
  CHECK(with_gradient(dark, {}, 90) == dark);
  const uint32_t one[] = {0x3366CC};
  const auto stops = with_gradient(dark, one, 90).gradient->stops;
  // A single colour is doubled, giving a gradient from 0 to 1 without a visible change. REQUIRE
  // ends the case here if the size is wrong, before the indexing below.
  REQUIRE(stops.size() == 2);
  CHECK(stops[0].colour == stops[1].colour);
  CHECK(stops[1].at == 1);
}

TEST_CASE("colour math: colours for themed profiles") {
  using namespace colour_math;
  // Contrast against white, whose luminance is 1. It hides the function of the same name from the
  // palette namespace.
  const auto contrast = [](Colour c) { return 1.05f / (luminance(channels_of(c)) + 0.05f); };
  for (const uint32_t colour : {0xFFFFFF, 0x000000, 0xC4511F, 0x00FF00}) {
    CHECK(contrast(contrast_for_white_text(colour)) > 6.9);
    CHECK(contrast(contrast_for_white_text(colour)) < 10.2);
  }
  CHECK(rgb_to_lab({255, 255, 255}).a == doctest::Approx(100).epsilon(0.001));
  CHECK(hue_tint(0x808080, true) == Colour{26, 0, 0, 255});
  CHECK(rgb_to_hsl(channels_of(theme_surface(0x3366CC, 0x3366CC, false))).c >= 0.79f);
  const Colour orange{196, 81, 31, 255};
  CHECK(mix_toward(orange, true, 0) == orange);
  // Even the full amount keeps two fifths of the colour: 196 * 0.4 is about 78.
  CHECK(mix_toward(orange, true, 1) == Colour{78, 32, 12, 255});
}

TEST_CASE("what can't be read on its ground becomes as much lighter or darker as it needs, in its own hue") {
  using namespace colour_math;
  const Colour white = from_rgb(0xFFFFFF), ash = from_rgb(0x323339), black = from_rgb(0);
  struct Case {
    uint32_t text;
    Colour ground;
    float luminance;  // at which the contrast is 3:1
  };
  // The luminances follow from the contrast formula: on white, 1.05 / 3 - 0.05 = 0.3. The ash
  // ground has about 0.033, so 3 * 0.083 - 0.05 gives 0.2.
  const Case cases[] = {{0xFEE75C, white, 0.3f}, {0x57F287, white, 0.3f}, {0x71368A, ash, 0.2f}, {0x0000FF, ash, 0.2f}};
  for (const auto& [text, ground, expected] : cases) {
    CAPTURE(text);
    const Channels shown = channels_of(palette::legible(from_rgb(text), ground));
    // A scale of 0 makes the tolerance purely relative. It has to be this wide because lightness
    // moves in steps of 0.02 and can overshoot the limit.
    CHECK(luminance(shown) == doctest::Approx(expected).scale(0).epsilon(0.15));
    CHECK(std::abs(rgb_to_hsl(shown).a - rgb_to_hsl(channels_of(text)).a) < 3);
  }
  CHECK(palette::legible(from_rgb(0x5865F2), white) == from_rgb(0x5865F2));
  CHECK(palette::legible(from_rgb(0xFEE75C), black) == from_rgb(0xFEE75C));
}
