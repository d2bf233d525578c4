#pragma once

#include "ui/widgets/names.h"

namespace ui::server_tag {

inline constexpr float PREVIEW_HEIGHT = 272;

using PaintTag = FunctionRef<void(Vec2 left_center)>;

// A made-up conversation in which one of four people wears a tag.
void paint_chat_preview(Ui&, const Rect&, PaintTag);

// Paints one message as in that conversation, but without its avatar, for which `row` has room. Returns the tag's
// place.
Vec2 paint_preview_message(Ui&, const Rect& row, std::string_view name, Colour name_colour, const char* text);

}
