#include "media/picture_preview.h"

#include <utility>

namespace media {

PicturePreview::PicturePreview(toolkit::Context ctx, std::string bytes) : ctx_(std::move(ctx)) {
  static uint64_t count = 0;  // each needs a new address: otherwise the last one's texture would show
  address_ = "bytes://preview-" + std::to_string(++count);
  ctx_.put_bytes(address_, std::move(bytes));
}

PicturePreview::~PicturePreview() {
  ctx_.forget_image(address_);
}

}
