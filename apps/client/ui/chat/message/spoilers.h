#pragma once

#include <cstdint>
#include <set>
#include <utility>

#include "app/app.h"
#include "discord/model/message.h"

namespace ui::chat {

// A spoiler is known by its message and its number in the text.
bool is_revealed(App&, const discord::model::Message&, uint64_t spoiler);
void reveal_spoiler(App&, discord::model::Snowflake message, uint64_t spoiler);

}
