#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "base/json/value.h"
#include "discord/model/application.h"
#include "discord/model/permissions.h"

namespace discord::model {

namespace option_type {
inline constexpr uint8_t SUB_COMMAND = 1, GROUP = 2, TEXT = 3, INTEGER = 4, BOOLEAN = 5, USER = 6, CHANNEL = 7,
                         ROLE = 8, MENTIONABLE = 9, NUMBER = 10, ATTACHMENT = 11;
}

struct CommandChoice {
  std::string name;
  json::Value value;  // a text or a number
};

struct CommandOption {
  uint64_t type = option_type::TEXT;
  std::string name, description;
  bool required = false;
  std::vector<CommandChoice> choices;
};

// What can be run: a command, or one of its sub-commands.
struct SlashCommand {
  AppInfo application;
  std::string name;
  std::vector<std::string> path;  // the sub-command, after its group if it has one
  std::string description;
  std::vector<CommandOption> options;
  Permissions needed;                         // the rights that its application asks for in a server
  std::shared_ptr<const json::Value> record;  // the whole command, which the service wants back; null: the client's own
};

// Without the commands of the user and message menus.
struct CommandIndex {
  std::vector<std::shared_ptr<const SlashCommand>> commands;
};

std::string command_display_name(const SlashCommand&);  // "/pantry shelf add"
std::string choice_text(const CommandChoice&);          // its value as one would type it

bool read(json::Reader&, CommandIndex&);

}
