#include "media/net_images/loaders.h"

#include <thread>
#include <utility>

#include "media/decoding/helper.h"
#include "media/image_addresses.h"
#include "media/net_images/decode_queue.h"
#include "media/net_images/decoders.h"
#include "media/net_images/gif_posters.h"
#include "media/net_images/texture_cache.h"
#include "media/video/animation_loader.h"
#include "platform/process_memory.h"
#include "toolkit/context.h"

namespace net_images {

struct Loaders::Parts {
  std::shared_ptr<decoding::Helper> decoder;
  std::shared_ptr<NetImages> files;
  std::shared_ptr<FastImages> pictures;
  std::shared_ptr<GifPosters> posters;
  std::shared_ptr<video::VideoLoader> animations;
  std::shared_ptr<LruTextures> textures;
};

Loaders::Loaders(toolkit::Context ctx, NetImages::Settings settings) : parts_(std::make_unique<Parts>()) {
  toolkit::install_standard_loaders(ctx, decoders());

  const auto files = std::make_shared<NetImages>(std::move(settings));
  const auto decoder = std::make_shared<decoding::Helper>();
  decoding::offer(decoder);
  const auto decoded = std::make_shared<DecodedImages>();
  const auto pictures = std::make_shared<FastImages>(decoded, decoder);
  const auto posters = std::make_shared<GifPosters>(decoded, decoder);
  const auto animations =
      std::make_shared<video::VideoLoader>(decoder, [files](std::string_view source) { files->drop(source); });
  decoder->when_idle([decoded, animations = std::weak_ptr(animations)] {
    decoded->sweep();
    if (const auto moving = animations.lock()) moving->sweep();
  });
  const auto textures = std::make_shared<LruTextures>(LruTextures::Hooks{
      .sweep =
          [files, decoded, animations, decoder] {
            files->sweep();
            decoded->sweep();
            animations->sweep();
            decoder->rest();
            process_memory::collect_thread_heap();
          },
      .drop_bytes = [files](std::string_view source) { files->drop(source); },
  });
  ctx.add_loader(std::shared_ptr<toolkit::BytesLoader>(files));
  ctx.add_loader(std::shared_ptr<toolkit::TextureLoader>(textures));
  ctx.add_loader(std::shared_ptr<toolkit::ImageLoader>(pictures));
  ctx.add_loader(std::shared_ptr<toolkit::ImageLoader>(posters));
  ctx.add_loader(std::shared_ptr<toolkit::ImageLoader>(animations));
  animations->show_frames_with([textures = textures.get()](toolkit::Context& ctx, std::string_view address) {
    return textures->show_frame(ctx, address);
  });
  video::answer_with(animations);
  media::play_animations([ctx](std::string_view address) mutable { return video::current_frame(ctx, address, true); });
  *parts_ = {decoder, files, pictures, posters, animations, textures};
}

Loaders::~Loaders() {
  media::play_animations({});
  video::answer_with({});
  parts_->animations->show_frames_with({});
  parts_->decoder->stop();  // nobody waits for a picture any more
  parts_->files->stop();
}

void Loaders::start_decoder() {
  std::thread([decoder = parts_->decoder] { decoder->start(); }).detach();
}

Loaders::Sizes Loaders::sizes() const {
  return {parts_->files->byte_size(), parts_->pictures->byte_size(), parts_->animations->byte_size(),
          parts_->textures->byte_size()};
}

}
