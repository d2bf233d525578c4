#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "discord/api/error.h"
#include "discord/model/slash_command.h"

// The slash commands that the message box offers.
namespace ui::compose_tools {

using discord::model::CommandIndex, discord::model::SlashCommand;

struct CommandEntry {
  std::shared_ptr<const SlashCommand> command;
  std::string connection{};             // for a connected account: its platform. Choosing the entry only inserts a text
  std::optional<std::string> insert{};  // none: the entry only informs
  bool is_alias = false;                // a second name for a platform, listed only if it is typed
};
using CommandEntries = std::vector<CommandEntry>;

// The user's Spotify playlists as [name, address] pairs. None: still loading.
using Playlists = std::optional<discord::http::ApiResult<json::Value>>;

CommandEntries connection_commands(const json::Value& connections, const Playlists&);
void add_commands(CommandEntries&, const CommandIndex&);  // skips commands that are already in the entries
void add_builtin_commands(CommandEntries&);

bool command_matches_query(const CommandEntry&, std::string_view query);  // in lower case, without the slash

// The text that a built-in command sends. None: the command needs a message.
std::optional<std::string> builtin_text(std::string_view name, std::string_view message);

}
