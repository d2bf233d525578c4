#pragma once

#include <memory>
#include <string_view>

#include "media/net_images/decode_queue.h"

namespace net_images {

// "https://…/dance.mp4#tvposter": a small still picture of a GIF, which may really be a video.
inline constexpr std::string_view POSTER = "#tvposter";

class GifPosters : public toolkit::ImageLoader {
 public:
  GifPosters(std::shared_ptr<DecodedImages>, std::shared_ptr<decoding::Helper>);

  toolkit::ImageLoad load(toolkit::Context&, std::string_view address, toolkit::SizeHint) override;
  std::string_view id() const override { return "talverno::net_images::GifPosters"; }
  void forget(std::string_view address) override { decoded_->forget(address); }
  void forget_all() override { decoded_->forget_all(); }
  size_t byte_size() const override { return 0; }  // FastImages counts them

 private:
  std::shared_ptr<DecodedImages> decoded_;
  std::shared_ptr<decoding::Helper> helper_;
};

}
