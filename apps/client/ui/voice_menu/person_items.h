#pragma once

#include <vector>

#include "ui/voice_menu/items.h"

// What menus offer about somebody in a call: the participant's menu, and a member's.
namespace ui::voice_menu {

MenuItem mention_item(App&, Snowflake user);  // into the message box of the open channel

// How loud they are for the user; for the user's own entry, "Deafen". Empty unless they are in the user's call.
std::vector<MenuItem> listening_items(App&, Snowflake user);
MenuItem stream_volume_item(App&, Snowflake streamer);

// "Server Mute", "Server Deafen" and "Disconnect", as far as allowed.
std::vector<MenuItem> moderating_items(App&, Snowflake user, Snowflake voice_channel);

}
