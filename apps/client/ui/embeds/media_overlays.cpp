#include "ui/embeds/media_overlays.h"

#include <cmath>

#include "media/media_addresses.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "ui/rich_text/spoilers.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"

namespace ui::embeds {

void paint_spoiler_label(Painter& painter, const Rect& hidden, bool hovered) {
  const std::string_view label = i18n::translate("SPOILER");
  const FontSpec font = fonts::bold(15);
  const Vec2 size = caption_size(painter, label, font) + Vec2{24, 16};
  painter.rect(Rect::around(hidden.center(), size), CornerRadii::same(size.y / 2), palette::black(hovered ? 230 : 153));
  painter.text(hidden.center(), CENTER, label, font, palette::WHITE);
}

bool draw_spoiler_cover(Ui& ui, Vec2 size, std::string_view address) {
  constexpr std::string_view SERVICE = "discordapp.";  // only its own hosts make previews
  const Response cover = ui.allocate(size, Sense::clicks());
  cover.hand().describe(WidgetNode::Button, i18n::translate("SPOILER"));
  const auto corners = CornerRadii::same(8);
  ui.painter().rect(cover.rect, corners, rich_text::cover_colour(false));
  if (address.contains(SERVICE) && ui.is_visible(cover.rect))
    Image{.uri = media::spoiler_preview_url(address), .corners = corners, .spinner = false}.paint(ui, cover.rect);
  paint_spoiler_label(ui.painter(), cover.rect, cover.hovered());
  return cover.clicked();
}

bool draw_browser_button(Ui& ui, Vec2 center, Id id) {
  constexpr float BUTTON = 24, PILL = 48;
  ui.painter().circle(center, PILL / 2, palette::black(153));
  const IconLook look{.glyph = 18,
                      .tooltip = "Open in Browser",
                      .fill = NO_FILL,
                      .ink = Shades{palette::WHITE.scaled(0.6f), palette::WHITE}};
  return icon_button_at(ui, Rect::around(center, {BUTTON, BUTTON}), id, icons::OPEN_OUTSIDE, look).clicked();
}

}
