#include "media/net_images/decoders.h"

#include "base/log.h"
#include "imaging/decode.h"
#include "imaging/svg.h"

namespace net_images {
namespace {

toolkit::ImageLoad answer(const Result<imaging::Picture>& picture) {
  if (picture) return to_image(*picture);
  log::info("talverno::net_images", "images: not shown: {}", picture.error().text);
  return toolkit::LoadFailed{picture.error().text};
}

}

toolkit::Decoders decoders() {
  return {
      .raster = [](const toolkit::Bytes& file) { return answer(imaging::decode(*file.data)); },
      .svg =
          [](const toolkit::Bytes& file, toolkit::SizeHint hint) {
            const toolkit::Vec2 size = hint.pixels.value_or(toolkit::Vec2{}) * hint.scale;
            return answer(imaging::draw_svg(*file.data, {size.x, size.y}));
          },
  };
}

std::shared_ptr<const drawcore::RgbaImage> to_image(const imaging::Picture& picture) {
  return std::make_shared<const drawcore::RgbaImage>(
      drawcore::RgbaImage::from_unmultiplied({picture.width, picture.height}, picture.rgba));
}

}
