/*
 * Previews painted from settings values alone, and the layout sketch's size, which callers need
 * for placing it.
 */
#pragma once

#include "ui/channel_settings/emoji_choice.h"

// Sketches of a forum's posts.
namespace ui::channel_settings {

inline constexpr Vec2 LAYOUT_PREVIEW{272, 143};

void draw_reaction_preview(Ui&, const EmojiChoice&, float width);
void draw_layout_preview(Ui&, bool is_gallery);

}
