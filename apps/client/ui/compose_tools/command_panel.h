#pragma once

#include <memory>

#include "app/app.h"
#include "discord/model/slash_command.h"
#include "ui/widgets/names.h"

// A chosen slash command and its options, in place of its channel's message box until it is sent or cancelled.
namespace ui::compose_tools {

// `words` go to the first field that is written in. False: there is none.
bool open_command_panel(App&, Snowflake channel, std::shared_ptr<const SlashCommand>, std::string_view words = {});
void close_command_panel(App&, Snowflake channel);
bool is_command_panel_open(App&, Snowflake channel);
void draw_command_panel(App&, Ui&, Snowflake channel);

}
