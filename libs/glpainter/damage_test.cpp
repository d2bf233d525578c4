/*
 * Checks how two recorded frames are compared: which part is moved and how much is repainted.
 * list_at builds a whole frame from shapes at a given scroll offset, so each test only varies the
 * offset or the badge's colour and looks at the resulting Change.
 */
#include <doctest/doctest.h>

#include "drawcore/tessellator.h"
#include "glpainter/damage.h"

using namespace drawcore;
using namespace drawcore::shape;
using namespace glpainter;

namespace {

constexpr PixelSize SCREEN{800, 600};

// Round pictures in a list over a panel; a border around it and a badge float above.
FrameRecord list_at(float offset, Colour badge = {255, 0, 0, 255}) {
  const Rect all{{0, 0}, {800, 600}}, list{{10, 10}, {790, 590}};
  tessellator::Tessellator pass(1, {}, {1024, 64}, {});
  std::vector<ClipShape> shapes{{all, {RectangleSpec{.rect = all, .fill = {30, 30, 30, 255}}}}};
  // The rows are 50 pixels apart. At an offset of 3000, row 60 is at the top of the list, so there
  // are rows to scroll into view from both sides.
  for (int row = 0; row < 200; ++row) {
    const float y = 10 + float(row) * 50 - offset;
    shapes.push_back({list,
                      {RectangleSpec{.rect = {{20, y}, {60.3f, y + 40}},
                                     .corners = CornerRadii::same(20),
                                     .fill = {255, 255, 255, 255},
                                     .texture = {TextureKey::Managed, uint64_t(1 + row)},
                                     .uv = {{0, 0}, {1, 1}}}}});
  }
  shapes.push_back(
      {all, {RectangleSpec{.rect = all.grown(-2), .corners = CornerRadii::same(8), .line = {1, {90, 90, 90, 255}}}}});
  // Lies over the list but doesn't scroll with it, so the tiles around it can't simply be moved.
  shapes.push_back({all, {CircleSpec{.center = {700, 300}, .radius = 12, .fill = badge}}});
  return record_frame(SCREEN, cut_into_pieces(tessellate_shapes(pass, shapes), {1, SCREEN}, TextAntialiasing::Grayscale,
                                              [](TextureKey) { return 1; }));
}

int64_t painted(const Change& change) {
  int64_t pixels = 0;
  for (const PixelRect& place : change.places) pixels += place.area();
  return pixels;
}

}

TEST_CASE("damage: nothing for an equal frame, a small place for a small change") {
  CHECK(compare(list_at(100), list_at(100)).nothing());
  const Change change = compare(list_at(100), list_at(100, {0, 255, 0, 255}));
  CHECK_FALSE(change.move);
  REQUIRE(change.places.size() == 1);
  CHECK(change.places[0].contains({690, 290, 710, 310}));
  // Places consist of tiles of 16 pixels. Three by three tiles are 2304 pixels and pass, three by
  // four are 3072 and don't.
  CHECK(painted(change) < 50 * 50);
}

TEST_CASE("damage: scrolled content moves, only what comes into view is painted") {
  for (const float step : {1.f, 37.f, -120.f}) {
    const Change change = compare(list_at(3000), list_at(3000 + step));
    REQUIRE(change.move);
    // A larger offset moves the rows up: from 3000 to 3037, dy is -37.
    CHECK(change.move->dy == -int(step));
    CHECK(painted(change) < int64_t(SCREEN[0]) * SCREEN[1] / 3);
  }
}

TEST_CASE("damage: another size of the window paints all") {
  // The empty record has another screen size, so compare returns the whole screen without looking
  // at tiles.
  const Change change = compare({}, list_at(0));
  CHECK(painted(change) == int64_t(SCREEN[0]) * SCREEN[1]);
}
