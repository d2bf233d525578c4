#pragma once

#include <cstdint>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/names.h"

namespace ui::rich_text {

// A spoiler is identified by its message and its number in the text. Spoilers in embeds and components are numbered
// from these values on. An attachment has its own id in place of the message's, and the number 0.
inline constexpr uint64_t FIRST_EMBED_SPOILER = 1'000'000, FIRST_COMPONENT_SPOILER = 2'000'000;

Colour cover_colour(bool hovered);  // of a spoiler until it is clicked

bool shows_all_spoilers(App&);  // the user's setting
bool is_revealed(App&, discord::model::Snowflake message, uint64_t spoiler);
void reveal_spoiler(App&, discord::model::Snowflake message, uint64_t spoiler);

}
