#include "media/net_images/gif_posters.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/log.h"
#include "imaging/decode.h"
#include "imaging/resize.h"
#include "media/net_images/decoders.h"
#include "media_files/video_reader.h"
#include "toolkit/context.h"

namespace net_images {
namespace {

constexpr uint32_t LARGEST = 256;

imaging::Picture fitted(imaging::Picture picture) {
  const double factor = std::min(double(LARGEST) / picture.width, double(LARGEST) / picture.height);
  if (factor >= 1) return picture;
  const auto side = [=](uint32_t length) { return std::max(1u, uint32_t(std::lround(length * factor))); };
  return imaging::resized(picture, side(picture.width), side(picture.height));
}

toolkit::ImageLoad answer_for(std::string_view address, std::string_view file) {
  const auto poster = decode_poster(file);
  if (poster) return to_image(*poster);
  log::debug("talverno::ui::expression", "poster failed for {}: {}", address.substr(0, address.find_first_of("?#")),
             poster.error().text);
  return toolkit::LoadFailed{poster.error().text};
}

}

Result<imaging::Picture> decode_poster(std::string_view file) {
  const auto turn = wait_for_turn(file);
  if (!turn) return std::unexpected(turn.error());
  if (auto picture = imaging::decode(file)) return fitted(std::move(*picture));
  const auto video = media_files::open_video(file, {LARGEST, LARGEST});
  if (!video) return std::unexpected(video.error());
  auto frame = (*video)->next();
  if (!frame) return std::unexpected(frame.error());
  if (!*frame) return std::unexpected(base::Error{"no video frames"});
  return fitted(std::move((*frame)->picture));
}

GifPosters::GifPosters(std::shared_ptr<DecodedImages> decoded)
    : decoded_(std::move(decoded)), workers_("talverno-posters", 1) {}

toolkit::ImageLoad GifPosters::load(toolkit::Context& ctx, std::string_view address, toolkit::SizeHint) {
  if (!address.ends_with(POSTER)) return toolkit::NotSupported{};
  if (auto known = decoded_->find(address)) return std::move(*known);
  const toolkit::BytesLoad load = ctx.load_bytes(address.substr(0, address.size() - POSTER.size()));
  if (const auto* failed = std::get_if<toolkit::LoadFailed>(&load)) return *failed;
  if (const auto* file = std::get_if<toolkit::Bytes>(&load); file && workers_.has_room_for(file->data->size())) {
    decoded_->expect(address);
    workers_.add([address = std::string(address), file = *file,
                  decoded = decoded_] { decoded->answer(address, answer_for(address, *file.data)); },
                 file->data->size(), [ctx] { ctx.request_redraw(); });
  }
  return toolkit::Pending{};
}

}
