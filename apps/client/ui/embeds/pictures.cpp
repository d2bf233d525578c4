#include "ui/embeds/pictures.h"

#include <algorithm>

#include "media/image_addresses.h"
#include "media/media_addresses.h"
#include "ui/media_viewer/media_viewer.h"
#include "ui/widgets/remote_image.h"

namespace ui::embeds {

Vec2 fitted(Vec2 size, Vec2 largest) {
  const float scale = std::min({largest.x / size.x, largest.y / size.y, 1.f});
  return {std::max(size.x * scale, 1.f), std::max(size.y * scale, 1.f)};
}

Vec2 natural_size(const EmbedMedia& media, Vec2 otherwise) {
  const Vec2 size{media.width ? float(*media.width) : otherwise.x, media.height ? float(*media.height) : otherwise.y};
  return {std::max(size.x, 1.f), std::max(size.y, 1.f)};
}

std::string_view loaded_address(const EmbedMedia& media) {
  return media.proxy_url.empty() ? media.url : media.proxy_url;
}

EmbedMedia to_media(const UnfurledMedia& media) {
  return {.url = media.url, .proxy_url = media.proxy_url, .width = media.width, .height = media.height};
}

void draw_picture(App& app, Ui& ui, const EmbedMedia& media, Vec2 size, float radius) {
  const std::string address = media::still_image_url(media::proxy_image_url(media, size, ui.ctx().pixels_per_point()));
  open_on_click(app, ui, image_with_placeholder(ui, address, size, radius, media.placeholder), media, address);
}

void open_on_click(App& app, Ui& ui, const Response& picture, const EmbedMedia& media, const std::string& shown) {
  remember_image_target(ui, picture.rect, loaded_address(media), media.url);
  if (!picture.hand().clicked()) return;
  app.later([opened = media_viewer::Shown{.address = std::string(loaded_address(media)),
                                          .preview = shown,
                                          .link = media.url,
                                          .size = natural_size(media)}](App& app) { media_viewer::open(app, opened); });
}

}
