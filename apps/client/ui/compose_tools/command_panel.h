#pragma once

#include <memory>

#include "app/app.h"
#include "discord/model/slash_command.h"
#include "ui/widgets/names.h"

// A chosen slash command and its options, in place of the message box until it is sent or cancelled.
namespace ui::compose_tools {

void open_command_panel(App&, std::shared_ptr<const SlashCommand>);
void close_command_panel(App&);
bool is_command_panel_open(App&);
void draw_command_panel(App&, Ui&, Snowflake channel);

}
