/*
 * Tests the way from packed frames and small animation files to a picture that moves on the
 * screen. The first cases check the frame store, the decoder's limits on frames, delays and size,
 * and the sizes read from the key. The last one runs the loader in a harness, in real time, since
 * an animation has to be visible for a while before it is loaded. It also changes the motion
 * setting outside the harness, and has to put it back.
 */
#include <chrono>
#include <thread>

#include <doctest/doctest.h>

#include "base/carried.h"
#include "imaging/encode.h"
#include "imaging/small_files.h"
#include "media/image_addresses.h"
#include "media/net_images/loaders.h"
#include "media/video/animation_decode.h"
#include "media/video/animation_loader.h"
#include "toolkit/movement.h"
#include "toolkit/testing.h"

extern "C" const base::CarriedFile carried_demo_animation_0_mp4, carried_demo_animation_0_gif,
    carried_demo_sticker_camera_png;

using namespace video;
using drawcore::Colour, drawcore::RgbaImage;

namespace {

// A square that moves over grey. It is at even places, since colours are kept at half the size. One pixel may be
// translucent.
RgbaImage wandering(uint32_t side, uint32_t at, uint8_t alpha = 255) {
  // `at` plus a quarter of the side must not exceed the side. The tests reach 78 + 32 = 110 of
  // 128, which also leaves the last pixel outside the square.
  RgbaImage image{side, side, std::vector<Colour>(side * side, Colour{90, 90, 90, 255})};
  for (uint32_t y = 0; y < side / 4; ++y)
    for (uint32_t x = 0; x < side / 4; ++x) image.pixels[(y + at) * side + x + at] = {200, 40, 40, 255};
  image.pixels.back() = {alpha, alpha, alpha, alpha};
  return image;
}

// The greatest difference in a single channel, so one wrong pixel is enough to fail. `b` needs at
// least as many pixels as `a`.
int furthest(const RgbaImage& a, const RgbaImage& b) {
  int most = 0;
  for (size_t i = 0; i < a.pixels.size(); ++i)
    most = std::max({most, std::abs(a.pixels[i].r - b.pixels[i].r), std::abs(a.pixels[i].g - b.pixels[i].g),
                     std::abs(a.pixels[i].b - b.pixels[i].b), std::abs(a.pixels[i].a - b.pixels[i].a)});
  return most;
}

// Neighbouring frames differ in colour, so a change of frame can be seen. A delay of 50 hundredths
// is half a second.
std::string gif(size_t frames, uint8_t hundredths) {
  std::vector<imaging::testing::GifFrame> all;
  for (size_t i = 0; i < frames; ++i)
    all.push_back({.width = 2, .height = 2, .colours = i % 2 ? "rrrr" : "gggg", .hundredths = hundredths});
  return imaging::testing::gif(2, 2, all);
}

}

TEST_CASE("a packed animation gives back its frames in any order") {
  FrameWriter writer;
  std::vector<RgbaImage> frames;
  for (uint32_t i = 0; i < 40; ++i) frames.push_back(wandering(128, i * 2, i == 20 ? 128 : 255));
  for (const RgbaImage& frame : frames) writer.push(encode_yuv_frame(frame));
  const size_t raw = frames.size() * frames[0].pixels.size() * 4;
  // The raw frames take 40 × 128 × 128 × 4 = 2621440 bytes, so the packed ones must stay below
  // 131072.
  CHECK(writer.byte_size() * 20 < raw);

  FrameStore store(writer.take());
  // Jumps ahead and back, also around frame 20 with its translucent pixel. The packing loses a
  // little, hence a tolerance instead of equality.
  for (const size_t number : {0, 1, 2, 39, 20, 19, 21, 5}) CHECK(furthest(*store.frame(number), frames[number]) < 8);
  // A number past the end gives the last frame.
  CHECK(store.frame(99)->pixels == store.frame(39)->pixels);
  FrameStore third(store.every(3));
  // Frames 0, 3, 6 and so on up to 39 make 14, so number 13 is the old 39.
  CHECK(third.size() == 14);
  CHECK(furthest(*third.frame(13), frames[39]) < 8);
}

TEST_CASE("a long animation keeps its whole length in fewer frames") {
  const auto longer = decode_animation("x", gif(300, 2));
  REQUIRE(longer);
  // 300 frames of 20 ms last 6000 ms. Cut to 150, each stands for two and lasts 40 ms, so the
  // speed stays the same.
  CHECK((*longer)->frame_count() == 150);
  CHECK((*longer)->ends.front() == 40);
  CHECK((*longer)->ends.back() == 6000);
  const auto hasty = decode_animation("x", gif(2, 1));  // a delay of 10 ms is a mistake of the file
  CHECK((*hasty)->ends == std::vector<uint64_t>{100, 200});
  CHECK_FALSE(decode_animation("x", "hello"));
}

TEST_CASE("an animated PNG and WebP have frames that differ") {
  using namespace std::string_view_literals;
  // Two pixels, red and then blue, for 120 ms each.
  constexpr auto WEBP = "RIFF\x84\0\0\0WEBPVP8X\n\0\0\0\2\0\0\0\1\0\0\0\0\0ANIM\6\0\0\0\xFF\xFF\xFF\xFF\0\0"
                        "ANMF(\0\0\0\0\0\0\0\0\0\1\0\0\0\0\0x\0\0\2"
                        "VP8L\x0F\0\0\0/\1\0\0\0\7\x10\xFD\x8F\xFE\7\x22\xA2\xFF\1\0"
                        "ANMF(\0\0\0\0\0\0\0\0\0\1\0\0\0\0\0x\0\0\0"
                        "VP8L\x0F\0\0\0/\1\0\0\0\7\x10\xD1\xFF\xFE\7\x22\xA2\xFF\1\0"sv;
  // `ends` are running totals and not delays: two frames of 120 ms end at 120 and 240.
  const struct {
    std::string_view file;
    std::vector<uint64_t> ends;
  } CASES[] = {{carried_demo_sticker_camera_png.text(), {500, 1000}}, {WEBP, {120, 240}}};
  for (const auto& [file, ends] : CASES) {
    const auto animation = decode_animation("x", file);
    REQUIRE(animation);
    CHECK((*animation)->ends == ends);
    // Would be 0 if the decoder gave the first picture twice.
    CHECK(furthest(*(*animation)->frame(0), *(*animation)->frame(1)) > 100);
  }
}

TEST_CASE("an animation that is too much work to read is refused") {
  std::string file = gif(450, 2);
  // These are the high bytes of the GIF's width and height: 12 × 256 + 2 = 3074. The frames in it
  // stay 2 × 2, so the file is small, but 450 full pictures would come to over four billion
  // pixels.
  file[7] = file[9] = 12;  // 3074 × 3074 pixels
  const auto animation = decode_animation("x", file);
  REQUIRE_FALSE(animation);
  // The text is compared so that a failure for another reason doesn't pass.
  CHECK(animation.error().text == "the animation is too big to show");
}

TEST_CASE("a video without sound plays like a GIF") {
  const auto video = decode_animation("a.mp4", carried_demo_animation_0_mp4.text());
  const auto same = decode_animation("a.gif", carried_demo_animation_0_gif.text());
  REQUIRE(video);
  CHECK((*video)->frame_count() == (*same)->frame_count());
  // The lengths needn't be equal, since a GIF counts its delays in whole hundredths of a second.
  CHECK(std::abs(int((*video)->ends.back()) - int((*same)->ends.back())) < 100);
}

TEST_CASE("a drawn sticker moves at most thirty times a second") {
  // 120 frames at 60 a second last 2 seconds, which leaves 60 frames at 30 a second. The blank
  // before the brace must not keep it from being read as a drawing.
  constexpr std::string_view FILE = R"( {"fr": 60, "ip": 0, "op": 120, "w": 10, "h": 10, "layers": []})";
  const auto moving = decode_animation("a.json#lottie=8", FILE);
  REQUIRE(moving);
  CHECK((*moving)->frame_count() == 60);
  // A thirtieth of a second is rounded down to 33 ms, but the last end is exactly 2000, so the
  // rounding doesn't add up.
  CHECK((*moving)->ends[0] == 33);
  CHECK((*moving)->ends.back() == 2000);
  // A size of 8 is raised to 16, while 200 below is kept.
  CHECK((*moving)->frame(0)->width == 16);
  const auto still = decode_animation("a.json#lottie=200,still", FILE);
  CHECK((*still)->ends == std::vector<uint64_t>{0});
  CHECK((*still)->frame(0)->width == 200);
}

TEST_CASE("the address says how large an animation is shown") {
  const SizeCaps otherwise{400, 300};
  // The width after "@effect" is kept between 1 and 640, with a height of 1100 whatever the
  // fallback says.
  CHECK(size_caps("a#@effect=0", otherwise) == SizeCaps{1, 1100});
  CHECK(size_caps("a#@effect=9000", otherwise) == SizeCaps{640, 1100});
  // The width can't exceed the fallback's 400, while the smaller height of 50 is taken.
  CHECK(size_caps("a#x@thumb=10000x50~", otherwise) == SizeCaps{400, 50, 75});
  // Without a height the size can't be read, so the fallback comes back unchanged.
  CHECK(size_caps("a#@thumb=10", otherwise) == otherwise);
}

TEST_CASE("an animation moves once it has been on the screen for a moment") {
  toolkit::testing::Harness harness;
  const net_images::Loaders loaders(harness.ctx(), {.offline = true});
  const std::string address = "bytes://dance.gif";
  harness.ctx().put_bytes(address, gif(2, 50));

  std::string shown;
  // Does what a widget does in a frame: asks for the address to show, then loads it as a texture.
  const auto look = [&] {
    harness.frame([&](toolkit::Context& ctx) {
      shown = media::still_image_url(address);
      ctx.load_texture(shown);
    });
  };
  look();
  // The first request only registers the animation, so the still is shown.
  CHECK(shown == address + "#still");
  // Waiting and decoding take real time. The limit ends the test if the animation never comes.
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
  while (!shown.contains("#vframe=") && std::chrono::steady_clock::now() < end) {
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    look();
  }
  const std::string first = shown;
  for (int frames = 0; shown == first && frames < 60; ++frames) look();
  CHECK(shown.contains("#vframe="));
  CHECK(shown != first);

  // Between two frames the texture gets the next picture, once.
  toolkit::Context& ctx = harness.ctx();
  // One millisecond after the change is due, so that rounding can't put it just before.
  const double due = toolkit::next_movement(ctx).value() + 0.001;
  CHECK(toolkit::move_on(ctx, due, {}).textures.uploads.size() == 1);
  CHECK(toolkit::move_on(ctx, due + 0.01, {}).textures.uploads.empty());
  // Each picture lasts 500 ms, so the next change can't be near.
  CHECK(toolkit::next_movement(ctx) > due + 0.4);

  // An animation that is asked for but not drawn stops moving.
  harness.frame([&](toolkit::Context&) { media::still_image_url(address); });
  // No texture was loaded in that frame, so there is none to put the picture into and the movement
  // ends.
  CHECK(toolkit::move_on(ctx, due + 0.5, {}).textures.uploads.empty());
  CHECK_FALSE(toolkit::next_movement(ctx));

  media::set_motion({.images = false});
  look();
  // The still comes back although the animation is already decoded.
  CHECK(shown == address + "#still");
  // Back to the default, or later tests in the same process would run without motion.
  media::set_motion({});
}
