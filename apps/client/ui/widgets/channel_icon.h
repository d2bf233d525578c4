#pragma once

#include <string_view>

#include "discord/model/channel.h"

namespace ui {

// The glyph of a server's channel; of a private one, which not everybody sees, with a lock.
const char* channel_icon(discord::model::ChannelType, bool is_private = false);

// What that glyph says, for who hears it; empty: a channel of texts.
std::string_view channel_kind(discord::model::ChannelType);

}
