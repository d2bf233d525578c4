#pragma once

#include <string_view>

#include "discord/model/channel.h"

namespace ui {

// The icon of a server's channel; with a lock if not everybody can see the channel.
const char* channel_icon(discord::model::ChannelType, bool is_private = false);

// The same in words, for a screen reader; empty for a text channel.
std::string_view channel_kind(discord::model::ChannelType);

}
