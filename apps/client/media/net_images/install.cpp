#include "media/net_images/install.h"

#include <utility>

#include "media/net_images/decode_queue.h"
#include "media/net_images/decoders.h"
#include "media/net_images/texture_cache.h"
#include "toolkit/context.h"

namespace net_images {

struct Loaders::Parts {
  std::shared_ptr<NetImages> files;
  std::shared_ptr<FastImages> pictures;
};

Loaders::Loaders(toolkit::Context ctx, NetImages::Settings settings) : parts_(std::make_unique<Parts>()) {
  toolkit::install_standard_loaders(ctx, decoders());

  const auto files = std::make_shared<NetImages>(std::move(settings));
  const auto decoded = std::make_shared<DecodedImages>();
  const auto pictures = std::make_shared<FastImages>(decoded, [decoded] { decoded->sweep(); });
  const auto textures = std::make_shared<LruTextures>(LruTextures::Hooks{
      .sweep = [decoded] { decoded->sweep(); },
      .drop_bytes = [files](std::string_view source) { files->drop(source); },
  });
  ctx.add_loader(std::shared_ptr<toolkit::BytesLoader>(files));
  ctx.add_loader(std::shared_ptr<toolkit::TextureLoader>(textures));
  ctx.add_loader(std::shared_ptr<toolkit::ImageLoader>(pictures));
  *parts_ = {files, pictures};
}

Loaders::~Loaders() {
  parts_->pictures->stop();
  parts_->files->stop();
}

}
