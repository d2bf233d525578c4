/*
 * Checks the tessellated text by counting vertices of a given colour, with four vertices to a
 * letter or a background. The fixture owns the fonts and a target whose clip the tests narrow to
 * see what is culled.
 */
#include <doctest/doctest.h>

#include "drawcore/text/emoji_cluster.h"
#include "drawcore/text/fonts.h"
#include "drawcore/text_shapes.h"

using namespace drawcore;

namespace {

constexpr Colour RED{255, 0, 0, 255}, BLUE{0, 0, 255, 255}, GROUND{9, 9, 9, 255};

// Has a picture for any cluster and uses its length in bytes as the texture's id, so a test can
// tell how much was taken as one emoji.
struct AnyImage : EmojiImageSource {
  std::optional<TextureKey> texture_for(std::string_view cluster) override {
    return TextureKey{TextureKey::Managed, cluster.size()};
  }
};

struct ShapesFixture {
  text::fonts::Fonts fonts{1, 4096, text::FontCatalog::built_in()};
  tessellator::TextTarget target{.font_texture = {100, 100}};

  size_t count(const shape::TextSpec& text, Colour colour) const {
    Mesh mesh;
    tessellator::tessellate_text(text, target, mesh);
    return size_t(std::ranges::count(mesh.vertices, colour, &Vertex::colour));
  }
};

}

TEST_CASE_FIXTURE(ShapesFixture, "a text takes the colours of whoever paints it") {
  text::TextJob job;
  job.append("ab", 0, {.colour = PLACEHOLDER_COLOUR, .background = GROUND});
  job.append("cd", 0, {.colour = BLUE});
  shape::TextSpec text{.galley = fonts.layout(job), .fallback = RED};
  // Two letters with four vertices each; the placeholder has become the fallback.
  CHECK(count(text, RED) == 8);
  CHECK(count(text, BLUE) == 8);
  text.override_colour = Colour{1, 2, 3, 4};
  CHECK(count(text, {1, 2, 3, 4}) == 16);
  // The override has reached all four letters but not the background.
  CHECK(count(text, GROUND) == 4);
  // Moves the text far to the right of the clip set below, so the row is culled.
  text.pos = {5000, 0};
  target.clip = {{0, 0}, {100, 100}};
  CHECK(count(text, GROUND) == 0);
}

TEST_CASE_FIXTURE(ShapesFixture, "of a very long line only what is seen becomes a mesh") {
  const auto galley = fonts.layout_unwrapped(std::string(100'000, 'a'), {16}, RED);
  target.clip = {{0, 0}, {160, 20}};
  // The shift puts the clip over the middle of the line, and the division turns vertices into
  // letters.
  const size_t seen = count({.pos = {-20'000, 0}, .galley = galley}, RED) / 4;
  CHECK(seen >= 16);
  CHECK(seen < 30);
}

TEST_CASE_FIXTURE(ShapesFixture, "emoji are pictures in the room that the text leaves them") {
  install_emoji_images(std::make_shared<AnyImage>());
  const auto galley = fonts.layout_unwrapped("a👍🏽b🇩🇪c❤\uFE0F1\uFE0F\u20E3", {20}, RED);
  const auto quads = tessellator::collect_emoji_quads({.galley = galley, .opacity = 0.5f}, target);
  // Thumb with tone, flag of two characters, heart, and keycap of three.
  REQUIRE(quads.size() == 4);
  CHECK(quads[0].texture.id == 8);  // the thumb and its tone, in UTF-8
  CHECK(quads[0].rect.width() == doctest::Approx(23));
  CHECK(quads[0].colour == Colour{128, 128, 128, 128});
  CHECK(quads[1].rect.min.x > quads[0].rect.max.x);
}
