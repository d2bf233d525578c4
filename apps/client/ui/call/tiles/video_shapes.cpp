/*
 * Paints a video fitted into its box, and the name, notice and badge that lie on it. None of it
 * keeps any state, so the marks must be painted after the video.
 */
#include "ui/call/tiles/video_shapes.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/call/call_pieces.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"

namespace ui::call {

void paint_video(Painter& painter, const Rect& box, const Texture& video, float radius) {
  // At least 1 each way, so that an empty texture does not divide by zero. A picture of 1280 x 720
  // in a box of 400 x 400 is scaled by 0.3125 to 400 x 225.
  const Vec2 size{std::max(video.size.x, 1.f), std::max(video.size.y, 1.f)};
  const float scale = std::min(box.width() / size.x, box.height() / size.y);
  painter.image(video.key, Rect::around(box.center(), size * scale), {{0, 0}, {1, 1}}, palette::WHITE,
                CornerRadii::same(radius));
}

void paint_name_pill(Ui& ui, const Rect& video, std::string_view name) {
  if (name.empty()) return;
  const FontSpec font = fonts::bold(12.5f);
  // The 32 are 8 outside and 8 inside the pill at both ends, so a long name is cut before the pill
  // leaves the video.
  const float room = video.width() - 32;
  const Rect pill =
      Rect::from_size({video.min.x + 8, video.max.y - 30}, {std::min(text_width(ui, name, font), room) + 16, 22});
  ui.painter().rect(pill, CornerRadii::same(6), palette::black(170));
  paint_line(ui, {pill.min.x + 8, pill.center().y}, name, font, palette::WHITE, room);
}

void paint_frozen_notice(Ui& ui, const Rect& video, float radius) {
  // The radius should be that of the box below, or the veil shows at the corners.
  ui.painter().rect(video, CornerRadii::same(radius), palette::black(140));
  paint_fitted_caption(ui, video.center(), CENTER, i18n::translate("Connection interrupted"), fonts::bold(13),
                       palette::WHITE, video.width() - 16);
}

void paint_live_badge(Painter& painter, Vec2 at, Align2 anchor) {
  const std::string_view text = i18n::translate("LIVE");
  const Rect badge = Rect::anchored(at, caption_size(painter, text, fonts::bold(11)) + Vec2{10, 4}, anchor);
  painter.rect(badge, CornerRadii::same(4), LIVE_RED);
  painter.text(badge.center(), CENTER, text, fonts::bold(11), palette::WHITE);
}

}
