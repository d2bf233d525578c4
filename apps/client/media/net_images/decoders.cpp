#include "media/net_images/decoders.h"

#include <span>

#include "base/log.h"
#include "drawcore/colour.h"
#include "imaging/decode.h"
#include "imaging/dominant_colour.h"
#include "imaging/svg.h"
#include "media/avatar_colours.h"

namespace net_images {
namespace {

toolkit::ImageLoad refusal(const base::Error& error) {
  log::info("talverno::net_images", "images: not shown: {}", error.text);
  return toolkit::LoadFailed{error.text};
}

toolkit::ImageLoad load_raster(const toolkit::Bytes& file) {
  const auto image = decode_image(*file.data);
  return image ? *image : refusal(image.error());
}

toolkit::ImageLoad load_drawing(const toolkit::Bytes& file, toolkit::SizeHint hint) {
  const toolkit::Vec2 size = hint.pixels.value_or(toolkit::Vec2{}) * hint.scale;
  const auto picture = imaging::draw_svg(*file.data, {size.x, size.y});
  return picture ? to_image(*picture) : refusal(picture.error());
}

}

toolkit::Decoders decoders() {
  return {.raster = load_raster, .svg = load_drawing};
}

Result<std::shared_ptr<const drawcore::RgbaImage>> decode_image(std::string_view file, std::string_view address) {
  const auto size = imaging::size_of(file);
  if (!size) return std::unexpected(size.error());
  auto image =
      std::make_shared<drawcore::RgbaImage>(size->width, size->height, std::vector<drawcore::Colour>(size->pixels()));
  static_assert(sizeof(drawcore::Colour) == 4);
  const std::span rgba(reinterpret_cast<uint8_t*>(image->pixels.data()), size->pixels() * 4);
  if (const auto done = imaging::decode_into(file, rgba); !done) return std::unexpected(done.error());
  if (address.contains("/avatars/"))
    if (const auto colour = imaging::dominant_colour(rgba)) media::remember_avatar_colour(address, *colour);
  for (drawcore::Colour& pixel : image->pixels)
    if (pixel.a != 255) pixel = drawcore::colour_from_unmultiplied(pixel.r, pixel.g, pixel.b, pixel.a);
  return image;
}

std::shared_ptr<const drawcore::RgbaImage> to_image(const imaging::Picture& picture) {
  return std::make_shared<const drawcore::RgbaImage>(
      drawcore::RgbaImage::from_unmultiplied({picture.width, picture.height}, picture.rgba));
}

}
