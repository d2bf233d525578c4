/*
 * Checks decoding, encoding, resizing, drawing and the dominant colour on small pictures, made
 * here or by the helpers in testing. letters() and frames_of() turn pictures into short texts, so
 * that an expected frame can be written as a string such as "rrbgg", row after row. Where JPEG or
 * resizing may change values a little, the checks allow a margin.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <string>

#include <doctest/doctest.h>
#include <sys/resource.h>

#include "imaging/decode.h"
#include "imaging/dominant_colour.h"
#include "imaging/encode.h"
#include "imaging/resize.h"
#include "imaging/small_files.h"
#include "imaging/svg.h"

using namespace imaging;

namespace {

std::array<int, 4> pixel(const Picture& picture, uint32_t x, uint32_t y) {
  const uint8_t* at = picture.row(y) + size_t(x) * 4;
  return {at[0], at[1], at[2], at[3]};
}

// The letter of each pixel: r, g, b, or a space.
std::string letters(const Picture& picture) {
  std::string text;
  for (size_t i = 0; i < picture.rgba.size(); i += 4) {
    const uint8_t* at = picture.rgba.data() + i;
    text += at[3] == 0 ? ' ' : at[0] ? 'r' : at[1] ? 'g' : 'b';
  }
  return text;
}

std::vector<std::string> frames_of(std::string_view file) {
  std::vector<std::string> frames;
  const auto animation = open_animation(file);
  REQUIRE(animation);
  // The picture is read before next() paints over it. An error ends the loop just as the last
  // frame does, so it shows as missing frames.
  for (auto frame = (*animation)->next(); frame && *frame; frame = (*animation)->next())
    frames.push_back(letters(*(*frame)->picture));
  return frames;
}

// Blue is 90 everywhere, which lets a test see whether scaling harms a colour.
Picture gradient(uint32_t width, uint32_t height) {
  Picture picture{width, height};
  for (uint32_t y = 0; y < height; ++y)
    for (uint32_t x = 0; x < width; ++x)
      std::ranges::copy(std::array{uint8_t(x * 255 / width), uint8_t(y * 255 / height), uint8_t(90), uint8_t(255)},
                        picture.row(y) + size_t(x) * 4);
  return picture;
}

}

TEST_CASE("a PNG keeps every pixel, a JPEG nearly") {
  Picture picture = gradient(40, 30);
  const auto near = decode(*encode_jpeg(picture, 95));
  REQUIRE(near);
  for (size_t i = 0; i < 4; ++i) CHECK(std::abs(pixel(*near, 20, 15)[i] - pixel(picture, 20, 15)[i]) < 8);
  picture.rgba[7] = 100;
  CHECK(decode(*encode_png(picture))->rgba == picture.rgba);
}

TEST_CASE("the frames of a GIF are painted over each other as each asks") {
  constexpr uint8_t KEEP = 1, CLEAR = 2, RESTORE = 3;
  // The second frame leaves the red under its space and is undone by RESTORE, so the third paints
  // over "rrrr" and gives "bbrr". CLEAR then empties the upper row, and of the last frame only one
  // pixel is inside.
  const std::string file = testing::gif(2, 2,
                                        {{0, 0, 2, 2, "rrrr", KEEP, 7},
                                         {1, 0, 1, 2, " g", RESTORE},
                                         {0, 0, 2, 1, "bb", CLEAR},
                                         {1, 1, 5, 1, "g    "}});  // reaches over the edge
  CHECK(frames_of(file) == std::vector<std::string>{"rrrr", "rrrg", "bbrr", "  rg"});
  const auto animation = open_animation(file);
  CHECK((*animation)->frame_count == 4);
  CHECK((*(*animation)->next())->milliseconds == 70);
}

TEST_CASE("the rows of an interlaced GIF come in four passes") {
  // The rows come as 0, 4, 2, 1, 3, so the second letter, g, lands at the bottom.
  CHECK(frames_of(testing::gif(1, 5, {{0, 0, 1, 5, "rgbrg", 0, 0, true}})) == std::vector<std::string>{"rrbgg"});
}

TEST_CASE("a file that is cut off or asks for too much is refused") {
  const std::string png = *encode_png(gradient(40, 30)), gif = testing::gif(2, 2, {{0, 0, 2, 2, "rrrr"}});
  std::string huge = png;
  huge[17] = 1;  // 65576 pixels wide
  std::string overhanging = gif;
  // That is far more than the picture's four pixels and the 1 << 20 that a frame may have beyond
  // them.
  overhanging[39] = overhanging[41] = 0x1F;  // a frame of 7938 × 7938 pixels, of which four are seen
  for (const std::string& file : {png.substr(0, 60), gif.substr(0, 20), gif.substr(0, 40), huge, overhanging,
                                  std::string("hello"), std::string("BM"), std::string("RIFF....WEBPVP8L")})
    CHECK_FALSE(decode(file));
}

TEST_CASE("the texts in a PNG file are not unpacked") {
  const Picture picture = gradient(40, 30);
  const std::string file = testing::with_texts(*encode_png(picture), 40, 7 << 20);
  const auto peak = [] {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss >> 10;
  };
  // The peak can only rise, so it is read after the file is made, and building the file does not
  // count.
  const long before = peak();
  CHECK(decode(file)->rgba == picture.rgba);
  CHECK(peak() < before + 100);
}

TEST_CASE("a photo stands as its camera was held") {
  // Two fields of 16 pixels, red on the left and blue on the right.
  Picture stored{32, 16};
  for (size_t i = 0; i < stored.rgba.size(); i += 4) {
    stored.rgba[i + 3] = 255;
    stored.rgba[i + (i / 4 % 32 < 16 ? 0 : 2)] = 255;
  }
  for (size_t y = 0; y < 8; ++y) std::fill_n(stored.row(uint32_t(y)), 16 * 4, uint8_t(255));  // white above the red
  const std::string plain = *encode_jpeg(stored, 95);
  const auto turned = [&](char orientation, bool big_endian) {
    std::string exif("Exif\0\0", 6);
    // A record with one field, the orientation, in either byte order. The lengths are given since
    // the texts contain zeros.
    exif += big_endian ? std::string("MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0", 19) + orientation
                       : std::string("II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0", 18) + orientation + '\0';
    exif += std::string(6, '\0');
    // The part goes right after the file's first two bytes. Its length counts its own two bytes,
    // so a record of 32 bytes gives 34.
    return plain.substr(0, 2) + "\xFF\xE1" + '\0' + char(exif.size() + 2) + exif + plain.substr(2);
  };
  // The corner in which the white field is seen: left or right, above or below.
  const struct {
    char orientation;
    bool is_upright, is_right, is_below;
  } cases[] = {{1, false, false, false}, {2, false, true, false}, {3, false, true, true},
               {4, false, false, true},  {5, true, false, false}, {6, true, true, false},
               {7, true, true, true},    {8, true, false, true},  {9, false, false, false}};
  // Orientation 9 is outside the range of 1 to 8 and must leave the photo as it is stored.
  for (const auto& expected : cases)
    for (const bool big_endian : {false, true}) {
      CAPTURE(int(expected.orientation));
      const std::string file = turned(expected.orientation, big_endian);
      const auto picture = decode(file);
      REQUIRE(picture);
      CHECK(picture->width == (expected.is_upright ? 16 : 32));
      CHECK(size_of(file)->height == picture->height);
      const auto corner =
          pixel(*picture, expected.is_right ? picture->width - 3 : 2, expected.is_below ? picture->height - 3 : 2);
      // Only white has all three channels high; red and blue each have two near 0.
      CHECK(std::min({corner[0], corner[1], corner[2]}) > 200);
      for (size_t cut = 0; cut < 60; ++cut) size_of(std::string_view(file).substr(0, cut));
    }
}

TEST_CASE("a JPEG is refused that asks for hundreds of passes over a big picture") {
  CHECK(decode(testing::progressive_jpeg(800, 12)));
  CHECK_FALSE(decode(testing::progressive_jpeg(4000, 400)));
  std::string film;  // after the photo, where its bytes mean something else
  for (int i = 0; i < 5000; ++i) film += "\xFF\xDA";
  // Counting stops at the mark that ends the photo, so these bytes add no scans.
  CHECK(decode(testing::progressive_jpeg(800, 12) + film));
}

TEST_CASE("a smaller picture keeps its colours, at transparent edges too") {
  Picture picture = gradient(64, 64);
  CHECK(pixel(resized(picture, 16, 16), 8, 8)[2] == 90);
  for (uint32_t y = 0; y < 64; ++y) std::fill_n(picture.row(y), 32 * 4, uint8_t(0));
  // Column 7 of 15 covers about 29.9 to 34.1 of the 64, half of it transparent. So its alpha is
  // near 128, while its blue must stay 90 and not be mixed with the black of the unseen pixels.
  const auto edge = pixel(resized(picture, 15, 16), 7, 8);
  CHECK(edge[2] == 90);
  CHECK(edge[3] > 100);
  CHECK(edge[3] < 156);
}

TEST_CASE("a drawing fills the box it is given") {
  constexpr std::string_view RED = R"(<svg xmlns="http://www.w3.org/2000/svg" width="8" height="4">
      <rect width="8" height="4" fill="#f00"/></svg>)";
  // The drawing keeps its shape of 2 to 1, so a box of 80 by 80 gives 80 by 40.
  const auto natural = draw_svg(RED), larger = draw_svg(RED, {80, 80});
  REQUIRE(larger);
  CHECK(natural->width == 8);
  CHECK(larger->width == 80);
  CHECK(larger->height == 40);
  CHECK(pixel(*larger, 79, 39) == std::array{255, 0, 0, 255});
  CHECK_FALSE(draw_svg("<html>"));
}

TEST_CASE("the colour that fills most of a picture is its colour") {
  Picture picture{100, 10};
  CHECK_FALSE(dominant_colour(picture.rgba));
  for (size_t i = 0; i < picture.rgba.size(); i += 4)
    std::ranges::copy(std::array<uint8_t, 4>{255, 0, 0, 255}, picture.rgba.data() + i);
  // 255 falls in cell 31 and 0 in cell 0, whose middles are 31.5 * 8 = 252 and 0.5 * 8 = 4.
  CHECK(dominant_colour(picture.rgba) == std::array<uint8_t, 3>{252, 4, 4});
  // Every second pixel turns blue, but pixels 0, 10, 20 and so on are the ones examined, and they
  // stay red.
  for (size_t i = 4; i < picture.rgba.size(); i += 8) picture.rgba[i] = 0, picture.rgba[i + 2] = 255;
  CHECK(dominant_colour(picture.rgba) == std::array<uint8_t, 3>{252, 4, 4});  // only a tenth of the pixels is examined
}
