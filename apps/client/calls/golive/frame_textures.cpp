#include "calls/golive/frame_textures.h"

#include <atomic>
#include <mutex>

#include "toolkit/context.h"

namespace golive {
namespace {

struct Awaited {
  std::shared_ptr<std::atomic<bool>> is_awaited = std::make_shared<std::atomic<bool>>(false);
  static constexpr auto lives = base::Lives::Program;
};

void upload(toolkit::Context& ctx, FrameTexture& slot, const char* name, const voice::Picture& picture) {
  const std::span bytes(picture.rgba.get(), size_t(picture.width) * picture.height * 4);
  auto image = drawcore::RgbaImage::from_premultiplied({picture.width, picture.height}, bytes);  // video is opaque
  slot.number = picture.number;
  if (!slot.texture) {
    slot.texture = ctx.make_texture(name, std::move(image));
    return;
  }
  const drawcore::SharedTextures textures = ctx.textures();
  const std::scoped_lock held(textures->mutex);
  textures->registry.upload(slot.texture.key(),
                            {.image = std::make_shared<const drawcore::RgbaImage>(std::move(image))});
}

}

std::optional<toolkit::Texture> upload_frame_texture(toolkit::Context& ctx, FrameTexture& slot, const char* name,
                                                     const std::optional<voice::Picture>& picture) {
  const bool is_whole = picture && picture->rgba && picture->width && picture->height;
  if (is_whole && (!slot.texture || picture->number != slot.number)) upload(ctx, slot, name, *picture);
  return texture_in(slot);
}

std::optional<toolkit::Texture> texture_in(const FrameTexture& slot) {
  if (!slot.texture) return {};
  const auto [width, height] = slot.texture.size();
  return toolkit::Texture{slot.texture.key(), {float(width), float(height)}};
}

voice::Redraw picture_redraw(app::App& app) {
  return [is_awaited = app.state<Awaited>().is_awaited, ctx = app.ctx()] {
    if (is_awaited->exchange(false)) ctx.request_redraw();
  };
}

void await_picture(app::App& app) {
  *app.state<Awaited>().is_awaited = true;
}

std::optional<toolkit::Texture> feed_texture(app::App& app, voice::VideoFeed* feed, FrameTexture& slot,
                                             const char* name) {
  await_picture(app);
  return upload_frame_texture(app.ctx(), slot, name, feed ? feed->latest() : std::nullopt);
}

}
