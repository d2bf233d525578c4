#pragma once

#include <vector>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "ui/widgets/names.h"

// The people in a voice channel, in the channel list under it.
namespace ui::sidebar {

void paint_speaking_ring(Painter&, const Rect& avatar);

float voice_member_height();
Id voice_member_id(Snowflake channel, Snowflake user);
std::vector<Snowflake> voice_members_in_order(const store::Store&, Snowflake channel);  // those who stream come first
void draw_voice_member(App&, Ui&, const Rect& row, Snowflake channel, Snowflake user);
void fetch_voice_members(App&, Snowflake guild);  // asks for those the store doesn't know yet

}
