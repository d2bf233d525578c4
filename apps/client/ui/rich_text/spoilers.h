#pragma once

#include <cstdint>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/names.h"

namespace ui::rich_text {

// A spoiler is known by its message and its number in the text; embeds and the pictures of components count on from
// these numbers, and an attachment is the only one under its own id.
inline constexpr uint64_t FIRST_EMBED_SPOILER = 1'000'000, FIRST_COMPONENT_SPOILER = 2'000'000;

Colour cover_colour(bool hovered);  // of a spoiler until it is clicked

bool shows_all_spoilers(App&);  // by the user's setting
bool is_revealed(App&, discord::model::Snowflake message, uint64_t spoiler);
void reveal_spoiler(App&, discord::model::Snowflake message, uint64_t spoiler);

}
