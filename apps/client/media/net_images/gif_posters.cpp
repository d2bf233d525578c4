#include "media/net_images/gif_posters.h"

#include <utility>

#include "base/log.h"
#include "media/decoding/helper.h"
#include "toolkit/context.h"

namespace net_images {
namespace {

toolkit::ImageLoad answer_for(decoding::Helper& helper, std::string_view address, std::string_view file) {
  const auto poster = helper.poster(file);
  if (poster) return poster->pixels;
  log::debug("talverno::ui::expression", "poster failed for {}: {}", address.substr(0, address.find_first_of("?#")),
             poster.error().text);
  return toolkit::LoadFailed{poster.error().text};
}

}

GifPosters::GifPosters(std::shared_ptr<DecodedImages> decoded, std::shared_ptr<decoding::Helper> helper)
    : decoded_(std::move(decoded)), helper_(std::move(helper)), workers_("talverno-posters", 1) {}

toolkit::ImageLoad GifPosters::load(toolkit::Context& ctx, std::string_view address, toolkit::SizeHint) {
  if (!address.ends_with(POSTER)) return toolkit::NotSupported{};
  if (auto known = decoded_->find(address)) return std::move(*known);
  const toolkit::BytesLoad load = ctx.load_bytes(address.substr(0, address.size() - POSTER.size()));
  if (const auto* failed = std::get_if<toolkit::LoadFailed>(&load)) return *failed;
  if (const auto* file = std::get_if<toolkit::Bytes>(&load); file && workers_.has_room_for(file->data->size())) {
    decoded_->expect(address);
    workers_.add([address = std::string(address), file = *file, decoded = decoded_,
                  helper = helper_] { decoded->answer(address, answer_for(*helper, address, *file.data)); },
                 file->data->size(), [ctx] { ctx.request_redraw(); });
  }
  return toolkit::Pending{};
}

}
