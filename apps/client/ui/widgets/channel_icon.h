#pragma once

#include "discord/model/channel.h"

namespace ui {

// The glyph of a server's channel; of a private one, which not everybody sees, with a lock.
const char* channel_icon(discord::model::ChannelType, bool is_private = false);

}
