/*
 * Brings raw pictures in several layouts into one packed form with blue first. deliver_frame
 * checks the size, then the stride and the length, and only then calls a copier, which indexes the
 * bytes without checking again. Packed layouts are copied row by row, while planar ones go through
 * video::convert_picture_to_rgba and have red and blue swapped afterwards. YUY2 is first repacked
 * as NV12, and JPEG goes to TurboJPEG with its own check of the size.
 */
#include "voice/share/frame.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include <turbojpeg.h>

#include "voice/video/rgba.h"

namespace voice::share {
namespace {

using capture::Layout;
using capture::RawPicture;

constexpr uint64_t MOST_PIXELS = 7680 * 4320;  // of any shared source; the encoder gets it scaled down

// How many bytes a row of the first plane has.
size_t row_bytes(const RawPicture& picture) {
  const size_t width = picture.size.width;
  switch (picture.layout) {
  case Layout::Bgrx:
  case Layout::Rgbx:
    return 4 * width;
  case Layout::Bgr:
    return 3 * width;
  case Layout::Yuy2:
    // Two pixels share four bytes, so an odd width is rounded up: 5 pixels take 12 bytes.
    return 4 * ((width + 1) / 2);
  default:
    return width;
  }
}

void swap_red_and_blue(CapturedFrame& frame) {
  uint8_t* const pixels = frame.pixels.data();
  for (size_t at = 0, end = frame.pixels.size(); at < end; at += 4) {
    uint32_t pixel;
    std::memcpy(&pixel, pixels + at, 4);
    pixel = (pixel & 0xFF00FF00) | (pixel >> 16 & 0xFF) | (pixel & 0xFF) << 16;
    std::memcpy(pixels + at, &pixel, 4);
  }
}

void copy_rows(const RawPicture& picture, CapturedFrame& frame) {
  const size_t width = frame.size.width;
  for (size_t y = 0; y < frame.size.height; ++y) {
    const uint8_t* from = &picture.bytes[y * picture.stride];
    uint8_t* to = &frame.pixels[y * width * 4];
    // For three-byte pixels the fourth byte keeps what the reused memory held, which is allowed
    // because it has no meaning.
    if (picture.layout != Layout::Bgr)
      std::memcpy(to, from, width * 4);
    else
      for (size_t x = 0; x < width; ++x) std::memcpy(to + 4 * x, from + 3 * x, 3);
  }
  if (picture.layout == Layout::Rgbx) swap_red_and_blue(frame);
}

bool copy_planes(const RawPicture& picture, CapturedFrame& frame) {
  const auto [width, height] = picture.size;
  // An offset past the end gives an empty plane, since subspan must not start beyond the bytes.
  // deliver_frame has only made sure of the first plane; a refusal by the converter below is
  // reported as a cut picture.
  const auto from = [&](size_t offset) { return picture.bytes.subspan(std::min(offset, picture.bytes.size())); };
  const bool is_nv12 = picture.layout == Layout::Nv12;
  // The chroma stride follows from that of the luma, rounded up: 35 gives 18 for each I420 plane
  // and 36 for NV12, whose rows hold both colours.
  const size_t luma_bytes = picture.stride * height, chroma_stride = (picture.stride + 1) / 2 * (is_nv12 ? 2 : 1);
  const video::DecodedPicture planes{.width = width,
                                     .height = height,
                                     .y = {picture.bytes, picture.stride},
                                     .u = {from(luma_bytes), chroma_stride},
                                     .v = {from(luma_bytes + chroma_stride * ((height + 1) / 2)), chroma_stride},
                                     .is_nv12 = is_nv12};
  if (!video::convert_picture_to_rgba(planes, width, height, frame.pixels)) return false;
  swap_red_and_blue(frame);
  return true;
}

// By way of NV12: the encoder keeps the colour of every second row only.
bool copy_yuy2(const RawPicture& picture, CapturedFrame& frame) {
  // Half the bytes of a row are luma. Width 5 has 12 bytes, so the stride is 6, which leaves room
  // for whole pairs of chroma.
  const size_t stride = row_bytes(picture) / 2, height = picture.size.height;
  const size_t size = stride * (height + (height + 1) / 2);
  const auto nv12 = std::make_unique_for_overwrite<uint8_t[]>(size);
  for (size_t y = 0; y < height; ++y) {
    const uint8_t* from = &picture.bytes[y * picture.stride];
    uint8_t *luma = &nv12[y * stride], *chroma = &nv12[(height + y / 2) * stride];
    // The bytes run luma, u, luma, v. The odd ones are therefore already in the order of NV12.
    for (size_t x = 0; x < stride; ++x) luma[x] = from[2 * x];
    if (y % 2 == 0)
      for (size_t x = 0; x < stride; ++x) chroma[x] = from[2 * x + 1];
  }
  return copy_planes({Layout::Nv12, picture.size, stride, {nv12.get(), size}}, frame);
}

bool decode_jpeg(std::span<const uint8_t> jpeg, CapturedFrame& frame) {
  const std::unique_ptr<void, int (*)(tjhandle)> decoder(tjInitDecompress(), tjDestroy);
  int width = 0, height = 0, sampling, colours;
  // The size in the header has to match before decoding, because the decoder writes as many pixels
  // as the header says into memory that deliver_frame sized from the capture's claim.
  if (!decoder ||
      tjDecompressHeader3(decoder.get(), jpeg.data(), jpeg.size(), &width, &height, &sampling, &colours) != 0 ||
      Size(width, height) != frame.size)
    return false;
  // Many cameras write bytes between the markers, which causes a harmless warning.
  return tjDecompress2(decoder.get(), jpeg.data(), jpeg.size(), frame.pixels.data(), width, 0, height, TJPF_BGRX,
                       TJFLAG_FASTDCT | TJFLAG_LIMITSCANS) == 0 ||
         tjGetErrorCode(decoder.get()) == TJERR_WARNING;
}

// The pointer may hang over any edge, so its position is signed and the loops cover only the part
// inside the frame.
void draw_cursor(const capture::Pointer& pointer, CapturedFrame& frame) {
  const int right = std::min<int>(pointer.x + int(pointer.size.width), frame.size.width);
  const int bottom = std::min<int>(pointer.y + int(pointer.size.height), frame.size.height);
  for (int y = std::max(pointer.y, 0); y < bottom; ++y)
    for (int x = std::max(pointer.x, 0); x < right; ++x) {
      const uint32_t argb = pointer.argb[(y - pointer.y) * pointer.size.width + x - pointer.x];
      uint8_t* under = &frame.pixels[(size_t(y) * frame.size.width + x) * 4];
      // The colours of the pointer already include their alpha, so they are added unscaled, and
      // only the pixel below is weakened. At alpha 128, a value of 200 keeps (200 * 127 + 127) /
      // 255 = 100. The limit of 255 catches colours brighter than their alpha allows.
      for (int channel = 0; channel < 3; ++channel)
        under[channel] =
            std::min((under[channel] * (255 - (argb >> 24)) + 127) / 255 + (argb >> 8 * channel & 0xFF), 255u);
    }
}

}

Result<bool> deliver_frame(const RawPicture& raw, CapturedFrame& frame) {
  // Multiplied in 64 bits, so a huge size can't wrap round to a small one and pass the limit.
  const uint64_t pixels = uint64_t{raw.size.width} * raw.size.height;
  if (pixels == 0 || pixels > MOST_PIXELS)
    return std::unexpected(base::Error{"Captured frame exceeds the capture limit"});
  // The frame is changed before the remaining checks, so its contents count only when the result
  // is true.
  frame.size = raw.size;
  frame.pixels.resize(4 * pixels);
  // Returns before the checks below, as compressed data has no rows to measure.
  if (raw.layout == Layout::Mjpeg) return decode_jpeg(raw.bytes, frame);

  RawPicture picture = raw;
  const size_t row = row_bytes(picture);
  if (picture.stride == 0) picture.stride = row;
  if (picture.stride < row) return std::unexpected(base::Error{"Captured frame stride is invalid"});
  // The last row may lack its padding. Two rows of 16 bytes at stride 24 need 24 + 16 = 40 bytes,
  // not 48. Dividing avoids a product that could overflow.
  if (picture.bytes.size() < row || (picture.bytes.size() - row) / picture.stride < picture.size.height - 1)
    return false;

  if (picture.layout == Layout::Yuy2) return copy_yuy2(picture, frame);
  if (picture.layout == Layout::Nv12 || picture.layout == Layout::I420) return copy_planes(picture, frame);
  copy_rows(picture, frame);
  if (picture.pointer) draw_cursor(*picture.pointer, frame);
  return true;
}

}
