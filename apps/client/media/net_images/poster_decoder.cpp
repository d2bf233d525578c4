/*
 * Makes a small still picture from a file: a known picture format is decoded directly, anything
 * else is opened as a video, whose first frame is taken.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "imaging/decode.h"
#include "imaging/resize.h"
#include "media/net_images/decoders.h"
#include "media_files/video_reader.h"

namespace net_images {
namespace {

constexpr uint32_t LARGEST = 256;

imaging::Picture fitted(imaging::Picture picture) {
  const double factor = std::min(double(LARGEST) / picture.width, double(LARGEST) / picture.height);
  if (factor >= 1) return picture;
  // At least 1, since a very flat picture would round to nothing: 1000 x 1 has the factor 0.256,
  // and its height would become 0.
  const auto side = [=](uint32_t length) { return std::max(1u, uint32_t(std::lround(length * factor))); };
  return imaging::resized(picture, side(picture.width), side(picture.height));
}

}

Result<DecodedImage> decode_poster(std::string_view file) {
  if (imaging::format_of(file) != imaging::Format::Unknown) {
    auto picture = imaging::decode(file);
    if (!picture) return std::unexpected(picture.error());
    return DecodedImage{to_image(fitted(std::move(*picture))), {}};
  }
  const auto video = media_files::open_video(file, {LARGEST, LARGEST});
  if (!video) return std::unexpected(video.error());
  auto frame = (*video)->next();
  if (!frame) return std::unexpected(frame.error());
  // Reading can succeed without giving a frame, so this is checked apart from the error.
  if (!*frame) return std::unexpected(base::Error{"no video frames"});
  return DecodedImage{to_image(fitted(std::move((*frame)->picture))), {}};
}

}
