/*
 * Paints small scenes without a window, then checks single pixels or compares two pictures with
 * distance(). Shapes become triangles in tessellated(), and textures() supplies a made-up glyph
 * and a small picture. Where painting in parts is tested, one painter goes on from its earlier
 * picture while another paints the scene as a whole, and both must agree exactly or nearly so.
 * Painters keep their textures, so later paintings can pass an empty delta.
 */
#include <cmath>
#include <memory>
#include <random>

#include <doctest/doctest.h>
#include <unistd.h>

#include "base/files.h"
#include "drawcore/glyph_atlas.h"
#include "drawcore/tessellator.h"
#include "drawcore/text_mode.h"
#include "glpainter/offscreen.h"

using namespace drawcore;
using namespace drawcore::shape;
using glpainter::Offscreen;

namespace {

constexpr PixelSize SCREEN{320, 240};
constexpr Rect ALL{{0, 0}, {320, 240}};
constexpr Colour WHITE{255, 255, 255, 255}, BACK{30, 31, 34, 255};
constexpr TextureKey AVATAR{TextureKey::Managed, 7};

// An atlas with one glyph 8 pixels wide, which covers its left half.
struct Glyph {
  // Three texels across stand for one pixel: 24 by 10 in the atlas become 8 by 10 on the screen.
  // The 12 filled columns are thus 4 pixels wide, and a glyph at x = 100 covers 100 to 104.
  texture_atlas::GlyphAtlas atlas{{1024, 64}};
  PixelSize at = atlas.allocate(24, 10);

  Glyph() {
    for (uint32_t y = 0; y < 10; ++y)
      for (uint32_t x = 0; x < 12; ++x) atlas.image().at(at[0] + x, at[1] + y) = 255;
  }
  Shape stand(Vec2 pos, Colour colour) const {
    const Vec2 size{1024, float(atlas.image().height)}, from{float(at[0]), float(at[1])};
    Mesh mesh;
    mesh.add_textured_rect(Rect::from_size(pos, {8, 10}), {from / size, (from + Vec2{24, 10}) / size}, colour);
    return {mesh};
  }
};

// The result of take_delta() is used unchecked, so the atlas must still have an upload waiting; a
// second painter therefore gets a Glyph of its own. The avatar comes last, which the test of soft
// edges relies on.
TextureDelta textures(Glyph& glyph) {
  TextureDelta delta;
  delta.uploads.emplace_back(TextureKey{}, *glyph.atlas.take_delta());
  auto picture = std::make_shared<RgbaImage>(RgbaImage{4, 4, std::vector<Colour>(16, {0, 128, 255, 255})});
  delta.uploads.emplace_back(AVATAR, TextureUpload{std::move(picture), {}, {}});
  return delta;
}

std::vector<ClipPrimitive> tessellated(std::vector<ClipShape> shapes, const Glyph& glyph) {
  tessellator::Tessellator pass(1, {}, {1024, glyph.atlas.image().height}, glyph.atlas.disc_sprites());
  return tessellate_shapes(pass, shapes);
}

// The largest difference in red, green or blue at one pixel; alpha is left out. Both pictures must
// have the same size, as `b` is indexed by the pixels of `a`.
int distance(const RgbaImage& a, const RgbaImage& b) {
  int most = 0;
  for (size_t i = 0; i < a.pixels.size(); ++i) {
    const Colour p = a.pixels[i], q = b.pixels[i];
    most = std::max({most, std::abs(p.r - q.r), std::abs(p.g - q.g), std::abs(p.b - q.b)});
  }
  return most;
}

}

TEST_CASE("painter: plain colours, pictures and text land where they belong") {
  Glyph glyph;
  Offscreen screen;
  const auto items = tessellated(
      {{ALL, {RectangleSpec{.rect = {{10, 10}, {50, 30}}, .fill = {200, 100, 50, 255}}}},
       {{{0, 0}, {30, 240}},
        {RectangleSpec{.rect = {{20, 50}, {60, 90}}, .fill = WHITE, .texture = AVATAR, .uv = {{0, 0}, {1, 1}}}}},
       {ALL, glyph.stand({100, 100}, WHITE)}},
      glyph);
  const auto at = [&](const RgbaImage& image, uint32_t x, uint32_t y) { return image.pixels[y * image.width + x]; };
  const RgbaImage image = screen.paint(items, textures(glyph), SCREEN, 1, BACK);
  CHECK(at(image, 5, 5) == BACK);
  CHECK(at(image, 10, 10) == Colour{200, 100, 50, 255});
  CHECK(at(image, 49, 29) == Colour{200, 100, 50, 255});
  CHECK(at(image, 50, 29) == BACK);
  CHECK(at(image, 25, 70) == Colour{0, 128, 255, 255});
  CHECK(at(image, 30, 70) == BACK);  // cut off
  CHECK(at(image, 102, 105) == WHITE);
  CHECK(at(image, 107, 105) == BACK);

  // The same triangles at 2 pixels per point. Pixel 22 is point 11, inside the rectangle, and
  // pixel (102, 62) is point (51, 31), just beyond its corner at (50, 30).
  const RgbaImage twice = screen.paint(items, {}, {640, 480}, 2, BACK);
  CHECK(at(twice, 22, 22) == Colour{200, 100, 50, 255});
  CHECK(at(twice, 102, 62) == BACK);
}

TEST_CASE("painter: the next run paints with the programs that were kept, unless their files are damaged") {
  const auto folder = std::filesystem::temp_directory_path() / ("talverno-programs-" + std::to_string(getpid()));
  const auto run = [&] {
    Glyph glyph;
    const RectangleSpec picture{.rect = {{20, 50}, {60, 90}}, .fill = WHITE, .texture = AVATAR, .uv = {{0, 0}, {1, 1}}};
    const auto items = tessellated({{ALL, {picture}}, {ALL, glyph.stand({100, 100}, WHITE)}}, glyph);
    return Offscreen(folder).paint(items, textures(glyph), SCREEN, 1, BACK);
  };
  const RgbaImage compiled = run();
  REQUIRE(std::filesystem::exists(folder));
  const files::Path file = *std::filesystem::directory_iterator(folder);
  const std::string kept = *files::read(file);

  std::string found = kept;
  // doctest runs the test from its start for each subcase, so each works on a file freshly
  // written.
  SUBCASE("as it was") {}
  SUBCASE("of another driver") {
    ++found.front();
  }
  SUBCASE("garbled") {
    ++found[found.size() / 2];
  }
  SUBCASE("cut") {
    found.resize(10);
  }
  REQUIRE(files::replace(file, found));
  // Set back by an hour, so that writing the file again shows in its time however soon it happens.
  const auto long_ago = std::filesystem::last_write_time(file) - std::chrono::hours(1);
  std::filesystem::last_write_time(file, long_ago);

  CHECK(distance(run(), compiled) == 0);
  const bool was_compiled_again = std::filesystem::last_write_time(file) != long_ago;
  CHECK(was_compiled_again == (found != kept));
  files::remove_tree(folder);
}

TEST_CASE("painter: the soft edges of a picture neither glow nor darken") {
  Offscreen screen;
  constexpr Colour CLEAR{}, HALF{128, 128, 128, 128};
  for (const std::vector<Colour>& pixels : {std::vector{WHITE, CLEAR}, {HALF, HALF}}) {
    Glyph glyph;
    TextureDelta delta = textures(glyph);
    delta.uploads.back().second.image = std::make_shared<const RgbaImage>(RgbaImage{2, 1, pixels});
    const RectangleSpec picture{.rect = {{0, 0}, {101, 9}}, .fill = WHITE, .texture = AVATAR, .uv = {{0, 0}, {1, 1}}};
    const RgbaImage image = screen.paint(tessellated({{ALL, {picture}}}, glyph), delta, SCREEN, 1, BACK);
    // With a width of 101, the centre of pixel 50 lies at 50.5, halfway between the two texels.
    // White and clear mix there to about 128 at half opacity, just like the two halves, and over a
    // red of 30 that gives 128 + 15 = 143.
    const Colour middle = image.pixels[4 * image.width + 50];
    CHECK(std::abs(middle.r - (128 + BACK.r / 2)) <= 2);
  }
}

TEST_CASE("painter: subpixels colour the edges of letters, unless text is to be grey") {
  Glyph glyph;
  Offscreen screen;
  // A global setting, which the last line of this test puts back for the tests that follow.
  text_antialiasing = TextAntialiasing::LcdRgb;
  const auto edge = [&](std::vector<ClipShape> shapes, uint32_t x) {
    return screen
        .paint(tessellated(std::move(shapes), glyph), glyph.atlas.take_delta() ? textures(glyph) : TextureDelta{},
               SCREEN, 1, {0, 0, 0, 255})
        .pixels[105 * SCREEN[0] + x];
  };
  screen.paint({}, textures(glyph), SCREEN, 1, BACK);
  const Shape letter = glyph.stand({100, 100}, WHITE);
  const auto grey = [](bool on) { return Shape{CustomPaint{ALL, std::make_shared<std::any>(GrayscaleText{on})}}; };

  const Colour coloured = edge({{ALL, letter}}, 104);  // the first pixel without coverage gets some of its neighbour's
  // The letter ends at 104. Within that pixel red lies next to it and blue farthest away, so some
  // of the white reaches red but none reaches blue. With BGR it is the other way round.
  CHECK(coloured.r > 50);
  CHECK(coloured.b == 0);
  const Colour plain = edge({{ALL, grey(true)}, {ALL, letter}}, 104);
  CHECK(plain.r == plain.b);
  CHECK(edge({{ALL, grey(true)}, {ALL, grey(false)}, {ALL, letter}}, 104) == coloured);
  text_antialiasing = TextAntialiasing::LcdBgr;
  CHECK(edge({{ALL, letter}}, 104).b > 50);
  text_antialiasing = TextAntialiasing::Grayscale;
}

// A small chat: a panel that stays, rows that scroll over it, something that floats above.
TEST_CASE("painter: painting only what changed gives the same picture as painting all") {
  Glyph glyph;
  Offscreen kept;
  kept.paint({}, textures(glyph), SCREEN, 1, BACK);
  std::mt19937 random(5);
  const auto any = [&](int least, int most) { return std::uniform_int_distribution(least, most)(random); };
  float offset = 0;
  Vec2 floating{50, 50};
  Colour badge = WHITE;
  for (int frame = 0; frame < 60; ++frame) {
    if (any(0, 2)) offset += float(any(-30, 30));
    if (any(0, 9) == 0) offset += 0.5f;
    if (any(0, 4) == 0) floating = {float(any(0, 250)), float(any(0, 200))};
    if (any(0, 4) == 0) badge.r = uint8_t(any(0, 255));

    const Rect list{{40, 20}, {300, 230}};
    std::vector<ClipShape> shapes{
        {ALL,
         {RectangleSpec{.rect = {{30, 10}, {310, 236}}, .corners = CornerRadii::same(8), .fill = {50, 51, 56, 255}}}}};
    for (int row = -10; row < 40; ++row) {
      // Letters and pictures move by whole pixels, but the box in every fifth row keeps the
      // unrounded offset. At an offset of 0.5 the box of row 0 lies at 0.5 and its letters at 5, a
      // step of 1 from before, so moving old pixels can't be enough.
      const float y = std::round(offset) + float(row) * 24;
      if (row % 5 == 0)
        shapes.push_back({list,
                          {RectangleSpec{.rect = {{60, offset + float(row) * 24}, {280, offset + float(row) * 24 + 20}},
                                         .corners = CornerRadii::same(4),
                                         .fill = {70, 40, 40, 255}}}});
      // Gives 1 to 11 letters, for negative rows too, where % yields a negative rest: for row -10,
      // -70 % 11 is -4, which becomes 7 and then 8 letters. Unlike rows make a wrong move visible.
      for (int letter = 0; letter < (row * 7 % 11 + 11) % 11 + 1; ++letter)
        shapes.push_back({list, glyph.stand({70 + float(letter) * 9, y + 4}, {200, uint8_t(100 + row), 200, 255})});
      shapes.push_back({list,
                        {RectangleSpec{.rect = {{44, y}, {60, y + 16}},
                                       .corners = CornerRadii::same(8),
                                       .fill = WHITE,
                                       .texture = AVATAR,
                                       .uv = {{0, 0}, {1, 1}}}}});
    }
    // The circle and the frame below don't scroll with the rows beneath them, so places around
    // them need painting after a move.
    shapes.push_back({ALL, {CircleSpec{.center = floating, .radius = 20, .fill = {40, 0, 0, 80}, .line = {2, badge}}}});
    shapes.push_back(
        {ALL, {RectangleSpec{.rect = {{50, 30}, {290, 220}}, .corners = CornerRadii::same(20), .line = {1, WHITE}}}});

    const auto items = tessellated(std::move(shapes), glyph);
    const RgbaImage partly = kept.paint(items, {}, SCREEN, 1, BACK);
    Glyph same;
    const RgbaImage whole = Offscreen().paint(items, textures(same), SCREEN, 1, BACK);
    REQUIRE_MESSAGE(distance(partly, whole) <= 2, "frame " << frame);
  }
}

TEST_CASE("painter: the same triangles at a slightly other scale are painted anew") {
  Glyph glyph;
  Offscreen screen;
  const auto items = tessellated({{ALL, {RectangleSpec{.rect = {{0, 0}, {20, 20}}, .fill = WHITE}}}}, glyph);
  screen.paint(items, textures(glyph), SCREEN, 1, BACK);
  // The box of 20 points now ends at pixel 24, so pixel 22 is white. A picture kept from scale 1
  // would still show the background there.
  CHECK(screen.paint(items, {}, SCREEN, 1.2f, BACK).pixels[5 * SCREEN[0] + 22] == WHITE);
}

TEST_CASE("painter: a frame painted again shows its new texture and shape, and the next one knows that") {
  Glyph glyph;
  const auto with_dot_at = [&](float x) {
    const RectangleSpec picture{.rect = {{20, 50}, {60, 90}}, .fill = WHITE, .texture = AVATAR, .uv = {{0, 0}, {1, 1}}};
    return tessellated({{ALL, {picture}},
                        {ALL, {CircleSpec{.center = {x, 70}, .radius = 12, .fill = {90, 0, 0, 128}}}},
                        {ALL.grown(1), glyph.stand({50, 60}, WHITE)}},
                       glyph);
  };
  const auto first = with_dot_at(55), second = with_dot_at(200);
  TextureDelta green;
  green.uploads.emplace_back(AVATAR,
                             TextureUpload{std::make_shared<RgbaImage>(RgbaImage{1, 1, {{0, 200, 0, 255}}}), {}, {}});
  Offscreen kept, fresh;
  kept.paint(first, textures(glyph), SCREEN, 1, BACK);
  Glyph same;
  // Another background than in the next painting, which is therefore done as a whole.
  fresh.paint({}, textures(same), SCREEN, 1, WHITE);

  // The circle is item 1. The picture, item 0, isn't named although its texture turns green, so
  // paint_again() has to find it through the upload.
  const uint32_t dot[] = {1};
  CHECK(distance(kept.paint_again(second, green, dot), fresh.paint(second, green, SCREEN, 1, BACK)) == 0);
  // If the record still described the frame before paint_again(), this one would seem unchanged
  // and the dot would stay at 200.
  CHECK(distance(kept.paint(first, {}, SCREEN, 1, BACK), fresh.paint(first, {}, SCREEN, 1, BACK)) == 0);
}

TEST_CASE("painter: the next picture of a sticker looks the same whether it is stamped or drawn") {
  std::mt19937 random(3);
  RgbaImage noise{40, 40, {}};
  while (noise.pixels.size() < 40 * 40) {
    // Alpha is drawn from -70 to 329 and then limited, so about 18 of 100 pixels are fully clear
    // and 19 opaque. The channels stay within alpha, as premultiplied colours must.
    const auto alpha = uint8_t(std::clamp(int(random() % 400) - 70, 0, 255));
    const auto channel = [&] { return uint8_t(random() % (alpha + 1u)); };
    noise.pixels.push_back({channel(), channel(), channel(), alpha});
  }
  TextureDelta next;
  next.uploads.emplace_back(AVATAR, TextureUpload{std::make_shared<RgbaImage>(noise), {}, {}});

  // 40 by 40 pixels for an image of that size, so texels and pixels coincide. The later subcases
  // change the clip, position, width, corners or tint.
  RectangleSpec sticker{.rect = {{20, 50}, {60, 90}}, .fill = WHITE, .texture = AVATAR, .uv = {{0, 0}, {1, 1}}};
  Rect clip = ALL;
  SUBCASE("as it is") {}
  SUBCASE("cut off") {
    clip.min.y = 63;
  }
  SUBCASE("between pixels") {
    sticker.rect = sticker.rect.moved({0.4f, 0});
  }
  SUBCASE("scaled") {
    sticker.rect.max.x = 70;
  }
  SUBCASE("rounded") {
    sticker.corners = CornerRadii::same(8);
  }
  SUBCASE("tinted") {
    sticker.fill = {128, 128, 128, 128};
  }
  Glyph glyph, same;
  const auto items =
      tessellated({{ALL, {RectangleSpec{.rect = ALL, .fill = {50, 90, 160, 255}}}}, {clip, {sticker}}}, glyph);
  Offscreen kept, fresh;
  kept.paint(items, textures(glyph), SCREEN, 1, BACK);
  fresh.paint({}, textures(same), SCREEN, 1, BACK);
  // The new image arrives a frame early here, so the compared painting has an empty delta and
  // stamp() gets no upload to work from.
  fresh.paint({}, next, SCREEN, 1, BACK);
  CHECK(distance(kept.paint_again(items, next, {}), fresh.paint(items, {}, SCREEN, 1, BACK)) <= 2);
}

TEST_CASE("painter: no size, a single pixel, textures that are missing or too large") {
  Glyph glyph;
  Offscreen screen;
  // User texture 9 isn't uploaded, so its batch is skipped and the box after it must still appear.
  const auto items = tessellated(
      {{ALL, {RectangleSpec{.rect = ALL, .fill = WHITE, .texture = {TextureKey::User, 9}, .uv = {{0, 0}, {1, 1}}}}},
       {ALL, {RectangleSpec{.rect = ALL, .fill = {1, 2, 3, 255}}}}},
      glyph);
  TextureDelta delta = textures(glyph);
  delta.uploads.emplace_back(AVATAR, TextureUpload{AlphaImage{100'000, 1, std::vector<uint8_t>(100'000)}, {}, {}});
  // Freed twice, so the second removal meets a key that is already gone.
  delta.frees = {AVATAR, AVATAR};
  CHECK(screen.paint(items, delta, {0, 0}, 1, BACK).pixels.empty());
  CHECK(screen.paint(items, {}, {1, 1}, 1, BACK).pixels[0] == Colour{1, 2, 3, 255});
}
