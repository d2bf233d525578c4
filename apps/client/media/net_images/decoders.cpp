/*
 * Turns files into pixels in the toolkit's form, with colours multiplied by alpha. decode_image
 * reads the size first: a picture within the pixel budget is decoded right into the image that is
 * returned, a larger one is decoded in full and then shrunk. decoders() hands the toolkit one
 * function for raster files and one for SVG drawings, which turn errors into logged failures.
 */
#include "media/net_images/decoders.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/log.h"
#include "drawcore/colour.h"
#include "imaging/decode.h"
#include "imaging/dominant_colour.h"
#include "imaging/resize.h"
#include "imaging/svg.h"

namespace net_images {
namespace {

toolkit::ImageLoad refusal(const base::Error& error) {
  log::info("talverno::net_images", "images: not shown: {}", error.text);
  return toolkit::LoadFailed{error.text};
}

toolkit::ImageLoad load_raster(const toolkit::Bytes& file) {
  const auto image = decode_image(*file.data);
  return image ? image->pixels : refusal(image.error());
}

toolkit::ImageLoad load_drawing(const toolkit::Bytes& file, toolkit::SizeHint hint) {
  // Without a size hint this is 0 × 0.
  const toolkit::Vec2 size = hint.pixels.value_or(toolkit::Vec2{}) * hint.scale;
  const auto picture = imaging::draw_svg(*file.data, {size.x, size.y});
  return picture ? to_image(*picture) : refusal(picture.error());
}

Result<DecodedImage> decode_smaller(std::string_view file, size_t most_pixels, bool with_colour) {
  auto picture = imaging::decode(file);
  if (!picture) return std::unexpected(picture.error());
  // The root spreads the reduction over both sides, so the shape stays. 4000 × 3000 with 65,536
  // pixels gives about 0.0739, so 295 × 221, and rounding down keeps it within the budget.
  const double factor = std::sqrt(double(most_pixels) / picture->width / picture->height);
  const auto side = [=](uint32_t length) { return std::max(1u, uint32_t(length * factor)); };
  *picture = imaging::resized(*picture, side(picture->width), side(picture->height));
  return DecodedImage{to_image(*picture), with_colour ? imaging::dominant_colour(picture->rgba) : std::nullopt};
}

}

toolkit::Decoders decoders() {
  return {.raster = load_raster, .svg = load_drawing};
}

Result<DecodedImage> decode_image(std::string_view file, size_t most_pixels, bool with_colour) {
  const auto size = imaging::size_of(file);
  if (!size) return std::unexpected(size.error());
  if (size->pixels() > most_pixels) return decode_smaller(file, most_pixels, with_colour);

  auto image =
      std::make_shared<drawcore::RgbaImage>(size->width, size->height, std::vector<drawcore::Colour>(size->pixels()));
  static_assert(sizeof(drawcore::Colour) == 4);
  // The decoder writes plain bytes into the colours' own memory, which works only while a colour
  // takes four bytes.
  const std::span rgba(reinterpret_cast<uint8_t*>(image->pixels.data()), size->pixels() * 4);
  if (const auto done = imaging::decode_into(file, rgba); !done) return std::unexpected(done.error());
  // Must be taken before the loop below, which changes the same memory to multiplied colours.
  const auto colour = with_colour ? imaging::dominant_colour(rgba) : std::nullopt;
  // Opaque pixels are the same in both forms and are left alone.
  for (drawcore::Colour& pixel : image->pixels)
    if (pixel.a != 255) pixel = drawcore::colour_from_unmultiplied(pixel.r, pixel.g, pixel.b, pixel.a);
  return DecodedImage{std::move(image), colour};
}

std::shared_ptr<const drawcore::RgbaImage> to_image(const imaging::Picture& picture) {
  return std::make_shared<const drawcore::RgbaImage>(
      drawcore::RgbaImage::from_unmultiplied({picture.width, picture.height}, picture.rgba));
}

}
