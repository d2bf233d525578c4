#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <string>

#include <doctest/doctest.h>

#include "base/carried.h"
#include "media_files/video_reader.h"

extern "C" const base::CarriedFile carried_demo_animation_0_mp4;

using namespace media_files;

namespace {

std::string numbers(std::initializer_list<uint32_t> all) {
  std::string bytes;
  for (const uint32_t number : all)
    for (const int shift : {0, 8, 16, 24}) bytes += char(number >> shift);
  return bytes;
}

std::string chunk(const std::string& name, const std::string& content) {
  return name + numbers({uint32_t(content.size())}) + content;
}

// An AVI file of grey, uncompressed pictures.
std::string grey_video(uint32_t width, uint32_t height, uint32_t count = 1) {
  std::string pictures;
  for (uint32_t i = 0; i < count; ++i) pictures += chunk("00dc", std::string(width * height * 3 / 2, char(128)));
  const std::string head = chunk("avih", numbers({40'000, 0, 0, 0, count, 0, 1, 0, width, height, 0, 0, 0, 0}));
  const std::string stream =
      chunk("strh", "vidsI420" + numbers({0, 0, 0, 1, 25, 0, count, 0, 0, 0, 0, 0})) +
      chunk("strf", numbers({40, width, height, 12 << 16 | 1}) + "I420" + numbers({0, 0, 0, 0, 0}));
  return chunk("RIFF", "AVI " + chunk("LIST", "hdrl" + head + chunk("LIST", "strl" + stream)) +
                           chunk("LIST", "movi" + pictures));
}

}

TEST_CASE("a video of any width is whole up to its right edge") {
  for (const uint32_t width : {100u, 220u, 320u, 498u}) {
    CAPTURE(width);
    const std::string file = grey_video(width, 8);
    const auto video = open_video(file, {1000, 1000});
    REQUIRE(video);
    const imaging::Picture picture = (*video)->next().value().value().picture;
    CHECK(picture.width == width);
    CHECK(picture.rgba.size() == width * 8 * 4);
    CHECK(std::ranges::min(picture.rgba) > 100);
  }
}

TEST_CASE("a video gives its pictures in order, from any place on") {
  const auto video = open_video(carried_demo_animation_0_mp4.text(), {100, 1000});
  REQUIRE(video);
  REQUIRE((*video)->frame_count);
  uint64_t count = 0;
  std::chrono::microseconds last{-1};
  for (auto frame = (*video)->next(count == 0); frame && *frame; frame = (*video)->next(count == 0)) {
    CHECK((*frame)->picture.width == (count == 0 ? 100 : 0));
    CHECK((*frame)->time > last);
    last = (*frame)->time;
    ++count;
  }
  CHECK(count == (*video)->frame_count);
  REQUIRE((*video)->seek({}));
  CHECK((*(*video)->next())->time.count() == 0);
}

TEST_CASE("what is no video, or names other files, is refused") {
  CHECK_FALSE(open_video("hello", {100, 100}));
  CHECK_FALSE(open_video("#EXTM3U\n#EXTINF:1,\n/etc/passwd\n", {100, 100}));
}

TEST_CASE("a video that was filmed upright is shown upright") {
  const auto first_picture = [](std::string_view file) {
    return open_video(file, {2000, 2000}).value()->next().value().value().picture;
  };
  std::string file(carried_demo_animation_0_mp4.text());
  const imaging::Picture lying = first_picture(file);
  const size_t matrix = file.find("tkhd") + 44;
  constexpr uint32_t ONE = 0x0100, MINUS_ONE = 0xFFFF;  // 16.16 with the high byte first
  const uint32_t right = lying.width - 1, bottom = lying.height - 1, x = lying.width / 2 + 9, y = lying.height / 2 - 5;
  const struct {
    std::string matrix;
    uint32_t width, x, y;
  } CASES[] = {{numbers({0, ONE, 0, MINUS_ONE, 0}), lying.height, bottom - y, x},
               {numbers({MINUS_ONE, 0, 0, 0, MINUS_ONE}), lying.width, right - x, bottom - y},
               {numbers({0, MINUS_ONE, 0, ONE, 0}), lying.height, y, right - x}};
  for (const auto& turn : CASES) {
    const imaging::Picture picture = first_picture(file.replace(matrix, turn.matrix.size(), turn.matrix));
    REQUIRE(picture.width == turn.width);
    CHECK(picture.rgba != lying.rgba);
    CHECK(std::memcmp(picture.row(turn.y) + turn.x * 4, lying.row(y) + x * 4, 4) == 0);
  }
}
