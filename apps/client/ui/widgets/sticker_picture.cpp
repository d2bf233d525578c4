/*
 * Paints a sticker fitted inside its rectangle, or a faint box when it has no address or can't be
 * painted yet.
 */
#include "ui/widgets/sticker_picture.h"

#include "media/image_addresses.h"

namespace ui {

void paint_sticker(Ui& ui, const Rect& rect, const StickerPicture& sticker) {
  if (!ui.is_visible(rect)) return;
  const media::StickerSize size{rect.width(), ui.ctx().pixels_per_point()};
  const Image image{.uri = media::sticker_url(sticker.id, sticker.format, size, sticker.moving),
                    .size = rect.size(),
                    .fit = Image::Inside,
                    .tint = sticker.tint};
  // The address is tested first, so an empty one isn't passed on to be painted.
  if (image.uri.empty() || !image.paint(ui, rect)) ui.painter().rect(rect, CornerRadii::same(8), palette::faint(10));
}

}
