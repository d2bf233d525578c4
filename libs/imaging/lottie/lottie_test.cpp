/*
 * Checks parsing, the arithmetic of properties and trims, and whole pictures. The picture tests
 * build small documents from layer texts, draw them at 40 pixels and reduce the result to four
 * letters, so "rgr " reads top left, top right, bottom left, bottom right. The last three tests
 * give input that would cost too much and expect a refusal.
 */
#include <array>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "base/json/parse.h"
#include "imaging/lottie/document.h"
#include "imaging/lottie/shapes.h"

using namespace lottie;

namespace {

json::Value value(std::string_view text) {
  return json::parse(text).value();
}

// The colour in the middle of each quarter: r, g, b, or a space.
std::string quarters(std::string_view layers, double frame = 0) {
  const auto animation = parse(fmt::format(R"({{"w": 100, "h": 100, "layers": [{}]}})", layers));
  REQUIRE(animation);
  const auto picture = render(*animation, frame, 40);
  REQUIRE(picture);
  std::string colours;
  for (const auto [x, y] : {std::array{10, 10}, {30, 10}, {10, 30}, {30, 30}}) {
    const uint8_t* pixel = picture->row(uint32_t(y)) + x * 4;
    // The bytes are red, green, blue, opacity. An opaque pixel that is neither red nor green
    // counts as b, even a black one.
    colours += pixel[3] < 128 ? ' ' : pixel[0] > 128 ? 'r' : pixel[1] > 128 ? 'g' : 'b';
  }
  return colours;
}

constexpr std::string_view RED_LEFT = R"({"ty": 1, "sw": 50, "sh": 100, "sc": "#ff0000", "ks": {}})";
constexpr std::string_view GREEN_TOP = R"({"ty": 4, "ks": {}, "shapes": [
    {"ty": "rc", "p": {"k": [50, 25]}, "s": {"k": [100, 50]}}, {"ty": "fl", "c": {"k": [0, 1, 0]}}]})";

}

TEST_CASE("what is no animation is refused") {
  CHECK_FALSE(parse("{}"));
  CHECK_FALSE(parse(R"([{"layers": []}])"));
  // The end isn't drawn, so a range from 5 to 5 has no frame.
  CHECK_FALSE(parse(R"({"layers": [], "ip": 5, "op": 5})"));
  CHECK(parse(R"({"layers": []})")->width == 512);
}

TEST_CASE("a property moves between its keyframes") {
  const json::Value moving = value(R"({"a": 1, "k": [{"t": 0, "s": [0]}, {"t": 10, "s": [100]}]})");
  CHECK(eval_scalar(moving, 5) == 50);
  CHECK(eval_scalar(moving, -3) == 0);
  CHECK(eval_scalar(moving, 12) == 100);
  const json::Value holding = value(R"({"k": [{"t": 0, "s": [7], "h": 1}, {"t": 10, "s": [9]}]})");
  CHECK(eval_scalar(holding, 9.9) == 7);
  const json::Value eased = value(R"({"k": [{"t": 0, "s": [0], "o": {"x": 0.42, "y": 0}, "i": {"x": 0.58, "y": 1}},
                                            {"t": 10, "s": [100]}]})");
  CHECK(eval_scalar(eased, 5) == doctest::Approx(50));
  // Even movement would give 20 here; the easing starts slower.
  CHECK(eval_scalar(eased, 2) < 12);
  CHECK(eval_point(value(R"({"s": true, "x": {"k": 3}, "y": {"k": 4}})"), 0) == Point{3, 4});
}

TEST_CASE("a path is trimmed along its length, once around if need be") {
  const auto square = shape_path(value(R"({"ty": "rc", "p": {"k": [5, 5]}, "s": {"k": [10, 10]}})"), 0);
  const auto half = trimmed(*square, {true, 0, 0.5});
  REQUIRE(half.size() == 1);
  // Half of the way round, 20 of 40 units, ends at the corner opposite the start.
  CHECK(std::get<Polyline>(half[0]).back() == Point{0, 10});
  // A trim from 0.9 to 1.2 crosses the seam and leaves two parts, 0.9 to 1 and 0 to 0.2.
  CHECK(trimmed(*square, {true, 0.9, 1.2}).size() == 2);
  // A trim that keeps nearly everything leaves the curve whole instead of cutting it into a
  // polyline.
  CHECK(std::holds_alternative<BezierPath>(trimmed(*square, {true, 0, 0.9995})[0]));
}

TEST_CASE("a group is cut by its first trim that isn't hidden") {
  // The first trim keeps everything and the second nothing, so the outcome tells which of them was
  // used.
  constexpr std::string_view FORM = R"({{"ty": 4, "ks": {{}}, "shapes": [
      {{"ty": "rc", "p": {{"k": [50, 25]}}, "s": {{"k": [100, 50]}}}}, {{"ty": "fl", "c": {{"k": [0, 1, 0]}}}},
      {{"ty": "tm", "hd": {}, "e": {{"k": 100}}}}, {{"ty": "tm", "hd": {}, "e": {{"k": 0}}}}]}})";
  CHECK(quarters(fmt::format(FORM, false, false)) == "gg  ");
  CHECK(quarters(fmt::format(FORM, true, false)) == "    ");
  CHECK(quarters(fmt::format(FORM, true, true)) == "gg  ");
}

TEST_CASE("the first layer lies on top; mattes and masks cut others") {
  const auto layers = [](std::string_view form) { return fmt::format(fmt::runtime(form), RED_LEFT, GREEN_TOP); };
  CHECK(quarters(layers("{0}, {1}")) == "rgr ");
  CHECK(quarters(layers("{1}, {0}")) == "ggr ");

  // Drops the closing brace of the layer, adds the members and closes it again.
  const auto with = [](std::string_view layer, std::string_view more) {
    return fmt::format("{}, {}}}", layer.substr(0, layer.size() - 1), more);
  };
  const std::string matte = with(RED_LEFT, R"("td": 1)");
  // The matte stands right before the layer it cuts and isn't painted itself, so no red shows.
  CHECK(quarters(matte + "," + with(GREEN_TOP, R"("tt": 1)")) == "g   ");
  CHECK(quarters(matte + "," + with(GREEN_TOP, R"("tt": 2)")) == " g  ");
  constexpr std::string_view LOWER = R"("masksProperties": [{"mode": "a", "pt": {"k": {"c": true,
      "v": [[0, 50], [100, 50], [100, 100], [0, 100]], "i": [0, 0, 0, 0], "o": [0, 0, 0, 0]}}}])";
  CHECK(quarters(with(RED_LEFT, LOWER)) == "  r ");
  CHECK(quarters(with(RED_LEFT, R"("ip": 3, "op": 5)"), 5) == "    ");
}

TEST_CASE("a drawing that contains itself many times is given up") {
  const std::string self = R"({"ty": 0, "refId": "a", "ks": {}})";
  std::string many = self;
  for (int i = 0; i < 9; ++i) many += "," + self;
  // Ten copies on each of eight levels would be over a hundred million layers, so the depth limit
  // alone isn't enough.
  const auto bomb = parse(fmt::format(R"({{"layers": [{}], "assets": [{{"id": "a", "layers": [{}]}}]}})", self, many));
  CHECK_FALSE(render(*bomb, 0, 64));
}

TEST_CASE("a drawing whose colours each paint thousands of shapes is given up") {
  std::string items = R"({"ty": "el", "p": {"k": [50, 50]}, "s": {"k": [90, 90]}})";
  for (int i = 0; i < 4000; ++i)
    items += R"(,{"ty": "el", "p": {"k": [50, 50]}, "s": {"k": [90, 90]}},{"ty": "fl", "c": {"k": [0, 1, 0]}})";
  const std::string layer = fmt::format(R"({{"ty": 4, "ks": {{}}, "shapes": [{}]}})", items);
  // This is a single layer, but its fills paint 2, 3 and so on up to 4001 ellipses, about eight
  // million together, so the time limit has to stop it.
  CHECK_FALSE(render(*parse(fmt::format(R"({{"layers": [{}]}})", layer)), 0, 64));
}

TEST_CASE("a document far larger than any sticker is not read") {
  // Spaces inside the list are valid JSON, so the size is the sole reason to refuse this.
  CHECK_FALSE(parse(R"({"layers": [)" + std::string(3 << 20, ' ') + "]}"));
}
