/*
 * Shows a bar at the top while there is an offer to return to the last call, with the reason, a
 * button to reconnect and a cross to dismiss it. draw_voice_notice asks for the offer in each
 * frame and reports whether the bar was drawn. Both buttons act through app.later, and both drop
 * the offer.
 */
#include "ui/call/voice_notice.h"

#include <algorithm>
#include <cmath>

#include "calls/connection.h"
#include "calls/last_call.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"

namespace ui::call {
namespace {

constexpr float HEIGHT = 37, DISMISS = 36;

struct NoticeColours {
  Colour fill, ink;
};
constexpr NoticeColours DARK{{0x0D, 0x2A, 0x23, 255}, {0x9F, 0xE0, 0xCD, 255}};
constexpr NoticeColours LIGHT{{0xCD, 0xEE, 0xE4, 255}, {0x0B, 0x46, 0x36, 255}};

void draw_notice(App& app, Ui& ui, const voice_call::LastCallOffer& offer, Colour ink) {
  constexpr float GAP = 10;
  const Response place = ui.allocate_rect(ui.max_rect());
  const Rect& bar = place.rect;
  const auto& colours = palette::current();
  // The halves put the line, which is 1 wide, on whole pixels. It runs up the left side and along
  // the top only.
  ui.painter().polyline({{bar.min.x + 0.5f, bar.max.y}, bar.min + Vec2{0.5f, 0.5f}, {bar.max.x, bar.min.y + 0.5f}},
                        {1, colours.border});

  const FontSpec font = fonts::medium(14);
  const std::string_view message = i18n::translate(offer.why);
  place.describe(WidgetNode::Notice, message);
  const float button_width = std::round(caption_size(ui.painter(), i18n::translate("Reconnect"), font).x + 22);
  // What the message may take once the cross, the gap and the button have their room. The button
  // must be measured first for this.
  const float left = bar.min.x + 5, room = bar.max.x - DISMISS - left - GAP - button_width;
  // A short message is centred in its room: 300 of 500 starts 100 further right. One that is too
  // long starts at the left and is cut, and the button then ends just where the cross begins.
  const Vec2 start{left + std::max((room - text_width(ui, message, font)) / 2, 0.f), bar.center().y + 0.5f};
  const float end = std::round(paint_line(ui, start, message, font, ink, room).max.x + GAP);

  const Rect reconnect = Rect::anchored({end, start.y}, {button_width, 24}, LEFT_CENTER);
  const ButtonLook look{.bold = false, .fill = Shades{.lit = colours.bg_hover}, .ink = ink, .line = {1, ink}};
  if (button_at(ui, reconnect, Id::of("voice_notice_reconnect"), "Reconnect", look).clicked())
    app.later([channel = offer.channel](App& app) {
      // Dismissed before joining, so that the dismissal cannot touch what the new join sets up.
      voice_call::dismiss_last_call(app);
      voice_call::join_voice(app, channel);
    });
  const IconLook cross{.glyph = 16, .tooltip = "Dismiss", .fill = NO_FILL, .ink = Shades{ink, colours.header_primary}};
  if (close_button_at(ui, {bar.max - Vec2{DISMISS, DISMISS}, bar.max}, Id::of("voice_notice_dismiss"), cross).clicked())
    app.later(voice_call::dismiss_last_call);
}

}

bool draw_voice_notice(App& app, Context& ctx) {
  const auto offer = voice_call::last_call_offer(app);
  if (!offer) return false;
  const NoticeColours& colours = palette::current().light ? LIGHT : DARK;
  const Panel panel{.side = Panel::Top,
                    .id = Id::of("voice_notice"),
                    .size = HEIGHT,
                    .min = HEIGHT,
                    .max = HEIGHT,
                    .line = false,
                    .frame = Frame{.fill = colours.fill}};
  panel.show(ctx, [&](Ui& ui) { draw_notice(app, ui, *offer, colours.ink); });
  return true;
}

}
