#pragma once

#include <cstdlib>
#include <string>
#include <vector>

#include <doctest/doctest.h>

#include "platform/sound_server_test.h"
#include "voice/share/frame.h"
#include "voice/share/sources.h"
#include "voice/video/rgba.h"

namespace share_test {

using namespace voice;
using namespace voice::share;
using sound_test::comes_true;

constexpr uint32_t BLACK = 0, RED = 0xE02020, GREEN = 0x20C040, BLUE = 0x2040E0;

inline uint32_t rgb_of(const uint8_t* rgba) {
  return rgba[0] << 16 | rgba[1] << 8 | rgba[2];
}

inline uint32_t rgb_at(const Picture& picture, size_t x, size_t y) {
  return rgb_of(&picture.rgba[(y * picture.width + x) * 4]);
}

inline bool is_near(uint32_t a, uint32_t b) {
  return std::ranges::all_of(
      std::array{0, 8, 16}, [&](int shift) { return std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)) <= 12; });
}

inline CapturedFrame plain_frame(Size size, uint32_t rgb) {
  CapturedFrame frame{size, std::vector<uint8_t>(size.width * size.height * 4)};
  for (size_t at = 0; at < frame.pixels.size(); ++at) frame.pixels[at] = rgb >> at % 4 * 8;
  return frame;
}

// Takes what a capture sends, and decodes it.
class Viewer {
 public:
  explicit Viewer(Result<Capture> opened) {
    REQUIRE_MESSAGE(opened, opened.error().text);
    capture = std::move(*opened);
    size = {capture.video->format().width, capture.video->format().height};
    capture.video->set_sending(true);
  }

  bool sees(uint32_t rgb, size_t x, size_t y) {
    return comes_true(
        [&] { return take() && !rgba_.empty() && is_near(rgb_of(&rgba_[(y * size.width + x) * 4]), rgb); });
  }
  bool sees(uint32_t rgb) { return sees(rgb, 1, 1) && sees(rgb, size.width - 2, size.height - 2); }

  std::string ending() {
    comes_true([&] { return !take(); });
    const auto last = capture.video->take();
    return last ? "" : last.error().text;
  }

  // False: it has ended.
  bool take() {
    for (;;) {
      const auto frame = capture.video->take();
      if (!frame || !*frame) return frame.has_value();
      frames.push_back(**frame);
      CHECK(decoder_->decode(frames.back().annex_b, [&](const video::DecodedPicture& picture) {
        size = {picture.width, picture.height};
        rgba_.resize(size.width * size.height * 4);
        return convert_picture_to_rgba(picture, size.width, size.height, rgba_);
      }));
    }
  }

  Capture capture;
  Size size;
  std::vector<video::EncodedFrame> frames;

 private:
  std::unique_ptr<video::H264Decoder> decoder_ = video::open_software_decoder();
  std::vector<uint8_t> rgba_;
};

}
