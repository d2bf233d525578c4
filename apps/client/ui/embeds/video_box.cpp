#include "ui/embeds/video_box.h"

#include "media/image_addresses.h"
#include "style/palette.h"
#include "ui/embeds/media_overlays.h"
#include "ui/widgets/remote_image.h"

namespace ui::embeds {

void draw_video_box(Ui& ui, const Video& video) {
  const Response box = ui.allocate(video.size);
  const auto corners = CornerRadii::same(video.radius);
  ui.painter().rect(box.rect, corners, palette::black(255));
  if (!ui.is_visible(box.rect)) return;
  if (!video.poster.empty()) paint_image_fit(ui, box.rect, media::still_image_url(video.poster), corners);
  if (video.page.starts_with("http") && draw_browser_button(ui, box.rect.center(), box.id.with("open")))
    ui.ctx().open_url(std::string(video.page));
}

}
