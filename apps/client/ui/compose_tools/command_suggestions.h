#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/app.h"
#include "base/json/reader.h"
#include "ui/widgets/draft_field.h"
#include "ui/widgets/names.h"

// Suggests slash commands while the text in the message box is the beginning of one.
namespace ui::compose_tools {

// Call this before the text field gets the keys. True: the picker is open, and took arrows, Tab, Enter or Escape.
bool take_command_keys(App&, Context&, std::string_view draft);

// Returns the text that replaces the draft, once something was chosen. An empty draft closes the picker.
std::optional<std::string> suggest_commands(App&, Context&, Snowflake channel, std::string_view draft, const Rect& box);

// Call this before a draft is sent. False: it can be sent; "/me waves" was replaced by its text. True: it is an
// application's command, whose form has opened with the words behind the command, or the commands are still loading and
// the draft has to wait.
bool run_typed_command(App&, Snowflake channel, DraftField);
bool awaits_commands(App&);

std::optional<Rect> command_picker_rect(App&);  // none: closed
void reset_command_picker(App&);                // also forgets that the user has closed it with Escape

void connections_changed(App&, json::Reader&);     // the playlists may now be those of another account
void guild_commands_changed(App&, json::Reader&);  // a new bot has its own commands

}
