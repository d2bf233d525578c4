#pragma once

#include <optional>
#include <string>

#include "app/app.h"
#include "discord/model/channel.h"

// The small dialogs about a server and its channels. One shows at a time.
namespace ui::server {

using discord::model::ChannelType, discord::model::Snowflake;

void open_create_channel(App&, Snowflake guild, ChannelType, std::optional<Snowflake> parent = {});  // or a category
void draw_create_channel_dialog(App&, toolkit::Context&);

void open_server_profile(App&, Snowflake guild);
void draw_server_profile_dialog(App&, toolkit::Context&);

void ask_to_leave(App&, Snowflake guild);
void draw_leave_server_dialog(App&, toolkit::Context&);

void delete_channel(App&, Snowflake channel);  // or a category
void ask_to_delete_channel(App&, Snowflake channel);
void draw_delete_channel_dialog(App&, toolkit::Context&);

std::string name_in_question(const discord::model::Channel&);  // "#general"; a category goes without the sign

}
