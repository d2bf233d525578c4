#include "media/net_images/gif_posters.h"

#include <utility>

#include "base/log.h"
#include "media/decoding/helper.h"
#include "toolkit/context.h"

namespace net_images {
namespace {

toolkit::ImageLoad to_load(std::string_view address, const Result<DecodedImage>& poster) {
  if (poster) return poster->pixels;
  log::debug("talverno::ui::expression", "poster failed for {}: {}", address.substr(0, address.find_first_of("?#")),
             poster.error().text);
  return toolkit::LoadFailed{poster.error().text};
}

}

GifPosters::GifPosters(std::shared_ptr<DecodedImages> decoded, std::shared_ptr<decoding::Helper> helper)
    : decoded_(std::move(decoded)), helper_(std::move(helper)) {}

toolkit::ImageLoad GifPosters::load(toolkit::Context& ctx, std::string_view address, toolkit::SizeHint) {
  if (!address.ends_with(POSTER)) return toolkit::NotSupported{};
  if (auto known = decoded_->find(address)) return std::move(*known);
  const toolkit::BytesLoad load = ctx.load_bytes(address.substr(0, address.size() - POSTER.size()));
  if (const auto* failed = std::get_if<toolkit::LoadFailed>(&load)) return *failed;
  const auto* file = std::get_if<toolkit::Bytes>(&load);
  if (!file) return toolkit::Pending{};
  decoding::File job{.bytes = *file->data, .kept = file->data, .owner = media::owner_of(address)};
  if (!helper_->has_room_for(job)) return toolkit::Pending{};
  job.ended = [ctx] { ctx.request_redraw(); };
  decoded_->expect(address);
  helper_->poster(std::move(job),
                  [address = std::string(address), decoded = decoded_](const Result<DecodedImage>& poster) {
                    decoded->answer(address, to_load(address, poster));
                  });
  return toolkit::Pending{};
}

}
