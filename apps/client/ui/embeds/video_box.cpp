#include "ui/embeds/video_box.h"

#include "media/image_addresses.h"
#include "style/palette.h"
#include "ui/embeds/inline_video.h"
#include "ui/embeds/media_overlays.h"
#include "ui/embeds/media_plan.h"
#include "ui/embeds/pictures.h"
#include "ui/embeds/video_controls.h"
#include "ui/embeds/web_player.h"
#include "ui/widgets/remote_image.h"
#include "web/player_addresses.h"

namespace ui::embeds {
namespace {

bool paint_poster(Ui& ui, const Rect& box, const Video& video) {
  return !video.poster.empty() &&
         paint_image_fit(ui, box, media::still_image_url(video.poster), CornerRadii::same(video.radius));
}

}

void draw_video_box(App& app, Ui& ui, const Video& video) {
  const Response box = ui.allocate(video.size, Sense::clicks());
  box.describe(WidgetNode::Button, i18n::translate("Video"));
  ui.painter().rect(box.rect, CornerRadii::same(video.radius), palette::black(255));
  if (!ui.is_visible(box.rect)) return;
  InlineVideo* playing = playing_video(app, video.address);
  const bool has_picture =
      (playing && paint_video(ui, *playing, box.rect, video.radius)) || paint_poster(ui, box.rect, video);
  draw_video_controls(app, ui, {box, video.address, video.radius, !has_picture});
}

void draw_posted_video(App& app, Ui& ui, const EmbedMedia& video, Vec2 size) {
  const std::string poster = still_of_video(video);
  draw_video_box(app, ui, {.address = loaded_address(video), .poster = poster, .size = size, .radius = 4});
}

void draw_linked_video(App& app, Ui& ui, const Video& video, web::EmbedKey key, const Embed& embed) {
  const Response box = ui.allocate(video.size);
  ui.painter().rect(box.rect, CornerRadii::same(video.radius), palette::black(255));
  if (draw_web_player(app, ui, box, key)) return;
  if (!ui.is_visible(box.rect)) return;
  paint_poster(ui, box.rect, video);
  const auto player = web::autoplay_url(embed.provider ? embed.provider->name : "", video.address);
  const auto clicked = draw_media_overlay_buttons(ui, box.rect.center(), box.id,
                                                  {.play = player.has_value(), .open = !embed.url.empty()});
  if (player && ui.pointer_over(Rect::around(box.rect.center(), OVERLAY_PILL))) web::point_at_play_button(app);
  if (clicked.play) app.later([=](App& app) { play_in_web_view(app, key, *player, 0); });
  if (clicked.open) ui.ctx().open_url(embed.url);
}

}
