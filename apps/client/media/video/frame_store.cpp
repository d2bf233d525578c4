/*
 * Turns animation frames into planes of bytes and back, and keeps a series of them packed.
 * encode_yuv_frame() lays out brightness, blue, red and, where needed, alpha; decode_yuv_frame()
 * rebuilds pixels from the same layout. FrameWriter packs each frame either whole or as the
 * byte-wise difference from the one pushed before it. FrameStore undoes this: it looks back for a
 * whole frame or for the one it unpacked last, then adds the differences in order. That last frame
 * is shared state, so the mutex is held whenever it is read or replaced.
 */
#include "media/video/frame_store.h"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

#include <lz4.h>

#include "drawcore/colour.h"

namespace video {
namespace {

using drawcore::Colour, drawcore::RgbaImage;

// Whole frames at this distance limit the work of reaching any frame: number 40 needs at most the
// nine frames 32 to 40.
constexpr size_t KEY_EVERY = 32;

// The places of the planes in a frame.
struct Planes {
  size_t width, height;

  // Rounds up so that the last column of an odd width has a colour too: 5 pixels need 3.
  size_t half_width() const { return (width + 1) / 2; }
  size_t pixels() const { return width * height; }
  size_t colours() const { return half_width() * ((height + 1) / 2); }
  // A frame of 5 × 3 has 15 bytes of brightness and twice 3 × 2 of colour, so 27; alpha adds
  // another 15.
  size_t opaque_size() const { return pixels() + 2 * colours(); }
};

uint8_t to_byte(int value) {
  return uint8_t(std::clamp(value, 0, 255));
}

// The mean of up to four pixels.
void encode_colour(const RgbaImage& image, size_t x, size_t y, uint8_t& blue, uint8_t& red) {
  int r = 0, g = 0, b = 0, count = 0;
  for (size_t row = y; row < std::min<size_t>(y + 2, image.height); ++row)
    for (size_t column = x; column < std::min<size_t>(x + 2, image.width); ++column, ++count) {
      const Colour pixel = image.pixels[row * image.width + column];
      r += pixel.r;
      g += pixel.g;
      b += pixel.b;
    }
  // At the edge of an odd size the block has only two pixels or one. The count is never 0, because
  // the caller starts each block inside the image.
  r /= count;
  g /= count;
  b /= count;
  // The weights add up to zero, so any grey gives 128. Pure blue gives (128 * 255 >> 8) + 128 =
  // 255.
  blue = to_byte(((128 * b - 85 * g - 43 * r) >> 8) + 128);
  red = to_byte(((128 * r - 107 * g - 21 * b) >> 8) + 128);
}

// What the colours of two rows add to the brightness of their pixels. Separate lists of 16-bit numbers let the compiler
// work on eight pixels at a time.
struct ColourOffsets {
  std::vector<int16_t> r, g, b;

  // The width must be even, because set() writes pixels in pairs. For a frame 5 wide the decoder
  // asks for 6, and paint_row() leaves the last one unread.
  explicit ColourOffsets(size_t width) : r(width), g(width), b(width) {}

  void set(const uint8_t* blues, const uint8_t* reds) {
    for (size_t x = 0; x < r.size() / 2; ++x) {
      const int blue = blues[x] - 128, red = reds[x] - 128;
      r[x * 2] = r[x * 2 + 1] = int16_t((359 * red) >> 8);
      g[x * 2] = g[x * 2 + 1] = int16_t(-((183 * red + 88 * blue) >> 8));
      b[x * 2] = b[x * 2 + 1] = int16_t((454 * blue) >> 8);
    }
  }
};

void paint_row(const uint8_t* brightness, const ColourOffsets& offsets, std::span<Colour> row) {
  const auto channel = [](int16_t light, int16_t offset) {
    // The sum lies between -227 and 480, which 16 bits hold. It must be limited before it becomes
    // a byte: 250 + 178 = 428 gives 255, where a plain cast would wrap to 172.
    return uint8_t(std::clamp<int16_t>(int16_t(light + offset), 0, 255));
  };
  const int16_t *r = offsets.r.data(), *g = offsets.g.data(), *b = offsets.b.data();
  Colour* pixel = row.data();
  for (size_t x = 0; x < row.size(); ++x) {
    const int16_t light = brightness[x];
    pixel[x] = {channel(light, r[x]), channel(light, g[x]), channel(light, b[x]), 255};
  }
}

// For each alpha, the brightest value that a translucent pixel can have. Without this limit, colours that bleed over an
// edge would glow.
const std::array<uint8_t, 256>& brightest() {
  // Filled at the first call. A static local is initialised only once, even when several threads
  // arrive together.
  static const auto table = [] {
    std::array<uint8_t, 256> made;
    for (int alpha = 0; alpha < 256; ++alpha)
      made[size_t(alpha)] = drawcore::colour_from_unmultiplied(255, 255, 255, uint8_t(alpha)).r;
    return made;
  }();
  return table;
}

}

YuvFrame encode_yuv_frame(const RgbaImage& image) {
  const Planes planes{image.width, image.height};
  // A single translucent pixel gives the whole frame an alpha plane.
  const bool opaque = std::ranges::all_of(image.pixels, [](Colour pixel) { return pixel.a == 255; });
  YuvFrame frame{image.width, image.height, {}};
  frame.planes.resize(planes.opaque_size() + (opaque ? 0 : planes.pixels()));
  for (size_t i = 0; i < planes.pixels(); ++i) {
    const Colour pixel = image.pixels[i];
    // The weights add up to 256, so white gives exactly 255 and nothing needs a limit.
    frame.planes[i] = uint8_t((77 * pixel.r + 150 * pixel.g + 29 * pixel.b) >> 8);
  }
  uint8_t *blue = frame.planes.data() + planes.pixels(), *red = blue + planes.colours();
  for (size_t y = 0; y < planes.height; y += 2)
    for (size_t x = 0; x < planes.width; x += 2) encode_colour(image, x, y, *blue++, *red++);
  if (!opaque) std::ranges::transform(image.pixels, frame.planes.begin() + ptrdiff_t(planes.opaque_size()), &Colour::a);
  return frame;
}

std::shared_ptr<const RgbaImage> decode_yuv_frame(const YuvFrame& frame) {
  const Planes planes{frame.width, frame.height};
  auto image = std::make_shared<RgbaImage>(RgbaImage{frame.width, frame.height, std::vector<Colour>(planes.pixels())});
  const uint8_t* const brightness = frame.planes.data();
  ColourOffsets offsets(planes.half_width() * 2);
  for (size_t y = 0; y < planes.height; ++y) {
    // Two rows share a row of colours: in a frame of 5 × 3, row 2 reads its blues from 15 + 1 * 3
    // = 18.
    const uint8_t* blue = brightness + planes.pixels() + y / 2 * planes.half_width();
    // The offsets of an even row are used again for the odd row below it, so rows must be painted
    // from the top down.
    if (y % 2 == 0) offsets.set(blue, blue + planes.colours());
    paint_row(brightness + y * planes.width, offsets, std::span(image->pixels).subspan(y * planes.width, planes.width));
  }
  // No flag says whether there is alpha; the size of the planes alone tells.
  if (frame.planes.size() > planes.opaque_size()) {
    const uint8_t* alpha = brightness + planes.opaque_size();
    const auto& most = brightest();
    for (Colour& pixel : image->pixels) {
      const uint8_t limit = most[*alpha];
      pixel = {std::min(pixel.r, limit), std::min(pixel.g, limit), std::min(pixel.b, limit), *alpha++};
    }
  }
  return image;
}

bool fit_together(const std::vector<StoredFrame>& frames) {
  constexpr uint32_t LONGEST_SIDE = 2048;
  const StoredFrame* before = nullptr;
  for (const StoredFrame& frame : frames) {
    const Planes planes{frame.width, frame.height};
    // The limit also keeps sizes small enough for the int that LZ4 takes: 2048 × 2048 with alpha
    // is 10,485,760 bytes.
    const bool has_size = std::clamp(frame.width, 1u, LONGEST_SIDE) == frame.width &&
                          std::clamp(frame.height, 1u, LONGEST_SIDE) == frame.height;
    const bool has_planes = frame.size == planes.opaque_size() || frame.size == planes.opaque_size() + planes.pixels();
    // The first frame can't be a difference, so the search in unpack() ends at frame 0 at the
    // latest. Equal sizes keep its addition within the planes of the frame before.
    const bool has_base = !frame.delta || (before && before->width == frame.width && before->height == frame.height &&
                                           before->size == frame.size);
    if (!has_size || !has_planes || !has_base) return false;
    before = &frame;
  }
  // An empty list is refused, because first_size() and frame() need at least one frame.
  return !frames.empty();
}

void FrameWriter::push(YuvFrame frame) {
  StoredFrame stored{.width = frame.width, .height = frame.height, .size = uint32_t(frame.planes.size())};
  // Frames 0, 32, 64 and so on are stored whole, as is one whose size changes or that gains or
  // loses alpha, since its bytes would have no counterparts.
  stored.delta = frames_.size() % KEY_EVERY != 0 && frame.width == previous_.width &&
                 frame.height == previous_.height && frame.planes.size() == previous_.planes.size();
  // The differences overwrite previous_, which is replaced below anyway, so no third buffer is
  // needed. Bytes wrap around: 3 - 250 is stored as 9, and unpack() gets 9 + 250 = 259, which is 3
  // again.
  if (stored.delta)
    for (size_t i = 0; i < frame.planes.size(); ++i)
      previous_.planes[i] = uint8_t(frame.planes[i] - previous_.planes[i]);
  const auto& planes = stored.delta ? previous_.planes : frame.planes;

  // LZ4_compressBound() gives the worst case, so the packed data can't outgrow the buffer.
  std::string packed(size_t(LZ4_compressBound(int(planes.size()))), '\0');
  const int size = LZ4_compress_default(reinterpret_cast<const char*>(planes.data()), packed.data(), int(planes.size()),
                                        int(packed.size()));
  // Copies only the part in use, so that the worst-case buffer isn't kept with each frame.
  stored.packed.assign(packed, 0, size_t(size));
  bytes_ += stored.packed.size();
  frames_.push_back(std::move(stored));
  // Only now, because `planes` may refer to either of the two until the packing is done.
  previous_ = std::move(frame);
}

std::vector<StoredFrame> FrameWriter::take() {
  // Resets the previous frame and the byte count as well, so the next push() starts with a whole
  // frame.
  std::vector<StoredFrame> frames = std::exchange(*this, {}).frames_;
  frames.shrink_to_fit();
  return frames;
}

size_t FrameStore::byte_size() const {
  const std::lock_guard lock(mutex_);
  size_t sum = latest_.planes.size();
  for (const StoredFrame& frame : frames_) sum += frame.packed.size();
  return sum;
}

std::shared_ptr<const RgbaImage> FrameStore::frame(size_t number) {
  const std::lock_guard lock(mutex_);
  // A number past the end shows the last frame. Decoding stays under the lock because unpack()
  // returns a reference to latest_.
  return decode_yuv_frame(unpack(std::min(number, frames_.size() - 1)));
}

std::vector<StoredFrame> FrameStore::every(size_t step) {
  const std::lock_guard lock(mutex_);
  FrameWriter writer;
  // The differences must be made anew, since each kept frame now follows another one: of 10
  // frames, step 4 keeps 0, 4 and 8. The step must be at least 1. Going upwards lets unpack()
  // continue from its last frame.
  for (size_t i = 0; i < frames_.size(); i += step) writer.push(unpack(i));
  return writer.take();
}

const YuvFrame& FrameStore::unpack(size_t number) {
  // Goes back to a whole frame or to the one in latest_. For 40 with 35 unpacked last it stops at
  // 35; with 45 it goes on to the whole frame 32.
  size_t next = number;
  while (frames_[next].delta && latest_number_ != next) --next;
  // Skips the frame that latest_ already holds. If that is the wanted one, the loop doesn't run at
  // all.
  for (next += latest_number_ == next; next <= number; ++next) {
    const StoredFrame& stored = frames_[next];
    std::vector<uint8_t> planes(stored.size);
    LZ4_decompress_safe(stored.packed.data(), reinterpret_cast<char*>(planes.data()), int(stored.packed.size()),
                        int(planes.size()));
    // latest_ holds the frame just before this one here, which is why the frames between can't be
    // skipped.
    if (stored.delta)
      for (size_t i = 0; i < planes.size(); ++i) planes[i] = uint8_t(planes[i] + latest_.planes[i]);
    latest_ = {stored.width, stored.height, std::move(planes)};
    latest_number_ = next;
  }
  return latest_;
}

}
