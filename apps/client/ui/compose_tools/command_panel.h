#pragma once

#include <memory>

#include "app/app.h"
#include "discord/model/slash_command.h"
#include "ui/widgets/names.h"

// A slash command that was chosen, with fields for its options. It replaces its channel's message box until it is sent
// or cancelled.
namespace ui::compose_tools {

// `words` go into the first text field. False: there is no text field.
bool open_command_panel(App&, Snowflake channel, std::shared_ptr<const SlashCommand>, std::string_view words = {});
void close_command_panel(App&, Snowflake channel);
bool is_command_panel_open(App&, Snowflake channel);
void draw_command_panel(App&, Ui&, Snowflake channel);

}
