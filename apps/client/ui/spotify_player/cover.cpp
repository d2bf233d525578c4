/*
 * Paints the picture into a box with rounded corners or, without a picture or while it can't be
 * painted, a faint box with an icon half its height.
 */
#include "ui/spotify_player/cover.h"

#include "style/palette.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"

namespace ui::spotify_player {

void paint_cover(Ui& ui, const Rect& box, const std::optional<std::string>& picture) {
  const auto corners = CornerRadii::same(4);
  if (picture && paint_image_fit(ui, box, *picture, corners)) return;
  ui.painter().rect(box, corners, palette::faint(41));
  paint_icon(ui.painter(), box.center(), icons::LISTENING, box.height() / 2, palette::current().interactive_normal);
}

}
