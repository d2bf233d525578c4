/*
 * Recognises a picture's format by its first bytes and passes the file to the matching decoder.
 * size_of() applies the common limits to the size that a decoder reports, and decode() allocates
 * its buffer from that before decode_into() fills it. Animations are opened separately, and
 * first_frame() turns one into a still picture.
 */
#include "imaging/decode.h"

#include <algorithm>
#include <cassert>
#include <iterator>

#include <fmt/format.h>

#include "imaging/formats.h"

namespace imaging {
namespace {

struct Signature {
  Format format;
  std::string_view begin;
};
// WebP is missing here because its mark comes in two places; format_of() tests it separately.
constexpr Signature SIGNATURES[] = {
    {Format::Png, "\x89PNG"},
    {Format::Jpeg, "\xFF\xD8\xFF"},
    {Format::Gif, "GIF8"},
    {Format::Bmp, "BM"},
};

struct Decoder {
  Format format;
  Result<Size> (*size_of)(std::string_view file);
  Result<void> (*decode)(std::string_view file, std::span<uint8_t> rgba);
};
constexpr Decoder DECODERS[] = {
    {Format::Png, png_size, decode_png},    {Format::Jpeg, jpeg_size, decode_jpeg}, {Format::Gif, gif_size, decode_gif},
    {Format::WebP, webp_size, decode_webp}, {Format::Bmp, bmp_size, decode_bmp},
};

// Null if the format is unknown, since no decoder is listed for that.
const Decoder* decoder_for(std::string_view file) {
  const auto* found = std::ranges::find(DECODERS, format_of(file), &Decoder::format);
  return found == std::end(DECODERS) ? nullptr : found;
}

}

Result<Size> checked_size(uint64_t width, uint64_t height) {
  if (width == 0 || height == 0) return std::unexpected(base::Error{"the picture has no size"});
  // The sides are tested before the product, so huge sides are refused before they are multiplied.
  if (width > LONGEST_SIDE || height > LONGEST_SIDE || width * height > MOST_PIXELS)
    return std::unexpected(base::Error{fmt::format("a picture of {} × {} pixels is too big", width, height)});
  return Size{uint32_t(width), uint32_t(height)};
}

// Takes the result of opening as it is, so a failure there is passed on as the failure of
// decoding.
Result<void> first_frame(Result<std::unique_ptr<Animation>> animation, std::span<uint8_t> rgba) {
  if (!animation) return std::unexpected(animation.error());
  const auto frame = (*animation)->next();
  if (!frame) return std::unexpected(frame.error());
  if (!*frame) return std::unexpected(base::Error{"the file holds no picture"});
  const auto& pixels = (*frame)->picture->rgba;
  // The buffer was made for the size told earlier. If the animation's canvas differs, copying
  // could run past its end.
  if (pixels.size() != rgba.size()) return std::unexpected(base::Error{"the file tells two sizes"});
  std::ranges::copy(pixels, rgba.begin());
  return {};
}

Format format_of(std::string_view file) {
  for (const auto& [format, begin] : SIGNATURES)
    if (file.starts_with(begin)) return format;
  // Bytes 4 to 7 hold a length, so the second mark is looked for at 8.
  return file.size() > 12 && file.starts_with("RIFF") && file.substr(8).starts_with("WEBP") ? Format::WebP
                                                                                            : Format::Unknown;
}

Result<Size> size_of(std::string_view file) {
  const Decoder* decoder = decoder_for(file);
  if (!decoder) return std::unexpected(base::Error{"this is no picture of a known format"});
  const auto told = decoder->size_of(file);
  return told ? checked_size(told->width, told->height) : told;
}

bool is_too_big(std::string_view file) {
  const Decoder* decoder = decoder_for(file);
  // An unknown format gives an empty size here, which the return below doesn't count as too big.
  const auto told = decoder ? decoder->size_of(file) : Size{};
  // checked_size() also fails for an empty picture, so that is ruled out first.
  return told && told->pixels() > 0 && !checked_size(told->width, told->height);
}

Result<Picture> decode(std::string_view file) {
  const auto size = size_of(file);
  if (!size) return std::unexpected(size.error());
  Picture picture{size->width, size->height};
  if (const auto done = decode_into(file, picture.rgba); !done) return std::unexpected(done.error());
  return picture;
}

// The caller must have got a size from size_of() for this file and made the buffer to match, 4
// bytes a pixel. The decoder is used without a test for null, and the assertion is gone in builds
// with NDEBUG.
Result<void> decode_into(std::string_view file, std::span<uint8_t> rgba) {
  assert(rgba.size() == size_of(file).value().pixels() * 4);
  return decoder_for(file)->decode(file, rgba);
}

Result<std::unique_ptr<Animation>> open_animation(std::string_view file) {
  switch (format_of(file)) {
  case Format::Png:
    return open_apng(file);
  case Format::Gif:
    return open_gif(file);
  case Format::WebP:
    return open_webp(file);
  // JPEG and BMP end up here too, as they hold still pictures.
  default:
    return std::unexpected(base::Error{"this is no animation of a known format"});
  }
}

}
