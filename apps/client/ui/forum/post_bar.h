#pragma once

#include <string_view>

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

// The box at a forum's top. Its field searches the posts, and is the title while a new post is being written.
namespace ui::forum {

void draw_post_bar(App&, Ui&, const Channel& forum);
std::string_view searched_name(App&, Snowflake forum);  // empty while its text is a title
void focus_post_bar(App&);

}
