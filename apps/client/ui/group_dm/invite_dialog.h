#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

// Picks friends for a new conversation, or for one there is already.
namespace ui::group_dm {

inline constexpr size_t MOST_OTHERS = 9;  // a group holds ten, with the user

void open_new_message(App&);
void open_add_people(App&, discord::model::Snowflake channel);  // a direct message becomes a new group
bool is_adding_people(App&, discord::model::Snowflake channel);
void draw_invite_dialog(App&, toolkit::Context&);

}
