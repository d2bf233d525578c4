#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/app.h"
#include "base/json/reader.h"
#include "ui/widgets/draft_field.h"
#include "ui/widgets/names.h"

// While the text in the message box begins a slash command, the commands that it may name are offered.
namespace ui::compose_tools {

// Called before the text field sees the keys. True: the picker is open, and took arrows, Tab, Enter or Escape.
bool take_command_keys(App&, Context&, std::string_view draft);

// Answers the text that replaces the draft, once something is chosen. An empty draft closes the picker.
std::optional<std::string> suggest_commands(App&, Context&, Snowflake channel, std::string_view draft, const Rect& box);

// Before a draft is sent: "/me waves" becomes what it says, and false. An application's command opens its form, which
// takes the words behind it. As long as the commands are being loaded, the draft waits to be sent.
bool run_typed_command(App&, Snowflake channel, DraftField);
bool awaits_commands(App&);

std::optional<Rect> command_picker_rect(App&);  // none: closed
void reset_command_picker(App&);                // also forgets that Escape has closed it

void connections_changed(App&, json::Reader&);     // the playlists may be another account's now
void guild_commands_changed(App&, json::Reader&);  // a new bot brings its own

}
