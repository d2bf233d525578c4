/*
 * Checks deliver_frame and convert_frame with small pictures in plain colours. ffmpeg supplies the
 * camera layouts, so the reading code is held against an independent writer. Colours that went
 * through YUV or JPEG are compared with is_near, and the results of the integer formulas are
 * compared exactly.
 */
#include "voice/share/convert.h"
#include "voice/share/viewer_test.h"
#include "voice/testing/ffmpeg.h"

using namespace share_test;
using capture::Layout;

namespace {

// Gives 0xRRGGBB and leaves out the fourth byte, which may differ between layouts.
uint32_t rgb_at(const CapturedFrame& frame, size_t x, size_t y) {
  const uint8_t* pixel = &frame.pixels[(y * frame.size.width + x) * 4];
  return pixel[2] << 16 | pixel[1] << 8 | pixel[0];
}

std::vector<uint8_t> yuv_of(const CapturedFrame& frame, Size size, Chroma chroma) {
  std::vector<uint8_t> yuv(size.width * size.height * 3 / 2);
  convert_frame(frame, size, chroma, yuv);
  return yuv;
}

}

TEST_CASE("frame: every layout of a camera, as ffmpeg writes it, gives the same picture; cut short, none") {
  constexpr Size SIZE{34, 32};
  CapturedFrame drawn = plain_frame(SIZE, RED);
  const CapturedFrame lower = plain_frame({SIZE.width, SIZE.height / 2}, BLUE);
  // Overwrites the lower 16 rows, so the picture is red above and blue below. Swapped colours or
  // misplaced planes would show in the corners.
  std::ranges::copy_backward(lower.pixels, drawn.pixels.end());

  const std::pair<Layout, std::string> layouts[]{
      {Layout::Bgrx, "-f rawvideo -pix_fmt bgr0"},  {Layout::Rgbx, "-f rawvideo -pix_fmt rgb0"},
      {Layout::Bgr, "-f rawvideo -pix_fmt bgr24"},  {Layout::Yuy2, "-f rawvideo -pix_fmt yuyv422"},
      {Layout::Nv12, "-f rawvideo -pix_fmt nv12"},  {Layout::I420, "-f rawvideo -pix_fmt yuv420p"},
      {Layout::Mjpeg, "-f mjpeg -pix_fmt yuvj422p"}};
  for (const auto& [layout, options] : layouts) {
    INFO(options);
    const std::string written = testing::ffmpeg("-f rawvideo -pix_fmt bgr0 -s 34x32",
                                                std::string(drawn.pixels.begin(), drawn.pixels.end()), options)
                                    .value();
    const std::vector<uint8_t> bytes(written.begin(), written.end());
    CapturedFrame frame;
    REQUIRE(deliver_frame({.layout = layout, .size = SIZE, .bytes = bytes}, frame) == true);
    CHECK((is_near(rgb_at(frame, 0, 0), RED) && is_near(rgb_at(frame, 33, 31), BLUE)));
    // One missing byte is enough for the raw layouts. A JPEG that only lacks its end gives a
    // warning, which counts as success, so it is cut down to 20 bytes.
    const size_t too_few = layout == Layout::Mjpeg ? 20 : bytes.size() - 1;
    CHECK(deliver_frame({.layout = layout, .size = SIZE, .bytes = std::span(bytes).first(too_few)}, frame) == false);
  }
}

TEST_CASE("frame: padding is dropped, the pointer is blended and clipped, and impossible sizes are refused") {
  const CapturedFrame padded = plain_frame({6, 2}, 0x0000FF);
  // Only the lower left pixel of the pointer falls inside the frame, at (3, 0). The other three
  // are opaque white and would be noticed if clipping failed.
  const capture::Pointer pointer{.x = 3, .y = -1, .size = {2, 2}, .argb = {~0u, ~0u, 0x80800000, ~0u}};
  CapturedFrame frame;
  // Rows of 6 pixels are read as 4 with a stride of 24, so two pixels a row have to disappear: 4 *
  // 2 * 4 = 32 bytes stay.
  REQUIRE(deliver_frame({.size = {4, 2}, .stride = 24, .bytes = padded.pixels, .pointer = &pointer}, frame) == true);
  CHECK(frame.pixels.size() == 32);
  // Alpha 128 leaves (255 * 127 + 127) / 255 = 127 of the blue, and the red of 128 is added whole.
  CHECK(rgb_at(frame, 3, 0) == 0x80007F);
  CHECK((rgb_at(frame, 2, 0) == 0xFF && rgb_at(frame, 0, 1) == 0xFF && rgb_at(frame, 3, 1) == 0xFF));

  // One row more than the limit allows.
  CHECK(deliver_frame({.size = {7680, 4321}}, frame).error().text == "Captured frame exceeds the capture limit");
  CHECK(!deliver_frame({.size = {0, 2}}, frame));
  // A row of 4 pixels needs 16 bytes, one more than this stride.
  CHECK(!deliver_frame({.size = {4, 2}, .stride = 15, .bytes = padded.pixels}, frame));
}

TEST_CASE("conversion: BT.601 in the limited range, in both orders of the planes") {
  using Bytes = std::vector<uint8_t>;
  CHECK(yuv_of(plain_frame({2, 2}, 0xFFFFFF), {2, 2}, Chroma::I420) == Bytes{235, 235, 235, 235, 128, 128});
  // Luma is (66 * 255 + 128 >> 8) + 16 = 82. The two chroma samples of each plane lie together
  // here and alternate in the NV12 case below.
  CHECK(yuv_of(plain_frame({4, 2}, 0xFF0000), {4, 2}, Chroma::I420) ==
        Bytes{82, 82, 82, 82, 82, 82, 82, 82, 90, 90, 240, 240});
  CHECK(yuv_of(plain_frame({4, 2}, 0xFF0000), {4, 2}, Chroma::Nv12) ==
        Bytes{82, 82, 82, 82, 82, 82, 82, 82, 90, 240, 90, 240});
}

TEST_CASE("conversion: another shape is centred between black bars") {
  // The factor is min(0.667, 0.6), so the picture is 1152 wide with 64 columns of black on each
  // side. The last row shows that the full height is used.
  const auto narrow = yuv_of(plain_frame({1920, 1200}, 0xFFFFFF), {1280, 720}, Chroma::I420);
  for (const auto [x, luma] : {std::pair{63, 16}, {64, 235}, {1215, 235}, {1216, 16}})
    CHECK(narrow[719 * 1280 + x] == luma);
  // Doubled to 128x18, which leaves 27 black rows above and below.
  const auto wide = yuv_of(plain_frame({64, 9}, 0xFFFFFF), {128, 72}, Chroma::I420);
  for (const auto [y, luma] : {std::pair{26, 16}, {27, 235}, {44, 235}, {45, 16}}) CHECK(wide[y * 128] == luma);
}
