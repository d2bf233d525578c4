#pragma once

#include "style/palette.h"
#include "ui/widgets/names.h"

// The covers and buttons over pictures and videos in messages.
namespace ui::embeds {

// "SPOILER" in the middle.
void paint_spoiler_label(Painter&, const Rect& hidden, bool hovered);

// Hidden media: a blurred preview of the address when the service has one. True: clicked.
bool draw_spoiler_cover(Ui&, Vec2 size, std::string_view address);
bool draw_spoiler_cover(Ui&, const Response& place, const CornerRadii&, std::string_view address);

// Covers an embed card that has been drawn already. True: clicked.
bool draw_card_cover(Ui&, const Rect& card, float radius, Id);

// A dark pill with buttons to play the video here and to open it in the browser. The argument says which buttons there
// are, the result which one was clicked.
struct OverlayButtons {
  bool play = false, open = false;
};
inline constexpr Vec2 OVERLAY_PILL{78, 48};  // the size of a pill with both buttons
OverlayButtons draw_media_overlay_buttons(Ui&, Vec2 center, Id, OverlayButtons);

}
