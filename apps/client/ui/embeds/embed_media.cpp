#include "ui/embeds/embed_media.h"

#include <algorithm>

#include "media/image_addresses.h"
#include "media/media_addresses.h"
#include "media/video/animation_loader.h"
#include "ui/embeds/pictures.h"
#include "ui/embeds/video_box.h"
#include "ui/media_viewer/media_viewer.h"
#include "ui/widgets/remote_image.h"

namespace ui::embeds {
namespace {

const EmbedMedia* still_of_gif(const Embed& embed) {
  for (const auto* media : {&embed.thumbnail, &embed.image, &embed.video})
    if (*media) return &**media;
  return nullptr;
}

std::string_view animation_of(const Embed& embed) {
  return embed.video ? loaded_address(*embed.video) : std::string_view();
}

}

void draw_embed_picture(App& app, Ui& ui, const EmbedMedia& picture, Vec2 largest, float radius) {
  const Vec2 room{std::min(largest.x, ui.available_width()), largest.y};
  draw_picture(app, ui, picture, fitted(natural_size(picture), room), radius);
}

void draw_embed_video(App& app, Ui& ui, web::EmbedKey key, const Embed& embed, const MediaPlan& plan, Vec2 largest,
                      float radius) {
  constexpr Vec2 SMALLEST{150, 144};
  const float room = ui.available_width();
  const Vec2 shown = fitted(natural_size(*plan.video, {1280, 720}), {std::min(largest.x, room), largest.y});
  Video video{.address = plan.video->proxy_url,
              .poster = plan.poster,
              .size = {std::min(std::max(shown.x, SMALLEST.x), room), std::max(shown.y, SMALLEST.y)},
              .radius = radius};
  if (!video.address.empty()) return draw_video_box(app, ui, video);
  video.address = plan.video->url;
  draw_linked_video(app, ui, video, key, embed);
}

void draw_embed_gif(App& app, Ui& ui, const Embed& embed, Vec2 largest) {
  const EmbedMedia* still = still_of_gif(embed);
  if (!still) return;
  const Vec2 size = fitted(natural_size(*still), {std::min(largest.x, ui.available_width()), largest.y});
  const std::string_view animation = animation_of(embed);
  const std::string gif = gif_source(embed);
  std::string address = media::moving_frame(animation).value_or("");
  if (address.empty()) {
    const std::string proxied =
        media::still_image_url(media::proxy_image_url(*still, size, ui.ctx().pixels_per_point()));
    // The GIF is many times the size of its video, so it is only fetched in place of one.
    const bool needs_gif = !gif.empty() && (animation.empty() || video::has_failed(animation));
    address = needs_gif ? media::still_url_when_ready(ui.ctx(), gif, proxied, size) : proxied;
  }
  const Response picture = image_with_placeholder(ui, address, size, 8, still->placeholder);
  const std::string& link = embed.url.empty() ? still->url : embed.url;
  const std::string_view whole = gif.empty() ? loaded_address(*still) : gif;  // for saving and enlarging
  remember_image_target(ui, picture.rect, whole, link);
  if (!picture.clicked()) return;
  app.later([shown = media_viewer::Shown{.address = std::string(whole),
                                         .link = link,
                                         .video = std::string(animation),
                                         .size = natural_size(*still)}](App& app) { media_viewer::open(app, shown); });
}

}
