#include "discord/model/slash_command.h"

#include <algorithm>

#include "base/json/reader.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

using json::Value;

constexpr uint64_t CHAT_INPUT = 1;

AppInfo application_of(const Value& command, const Value& applications) {
  AppInfo found{.id = id_from(command["application_id"]).value_or(Snowflake{}), .name = "App"};
  for (const Value& application : applications.items()) {
    if (id_from(application["id"]) != found.id) continue;
    if (application["name"].kind() == json::Kind::Text) found.name = application["name"].text();
    found.icon = application["icon"].text();
    break;
  }
  return found;
}

bool is_allowed(const Value& rules) {
  return rules["user"].boolean() || std::ranges::count(rules["roles"].members(), Value(true), &json::Member::value);
}

// A server's own rules for people and roles come before the rights that the application asks for. Those for the whole
// application only count if they allow it.
Permissions needed_for(const Value& command, const Value& applications) {
  const Value& rules = command["permissions"];
  const auto needed = taken<Permissions>(command["default_member_permissions"]);
  if (!needed || !rules["user"].is_null() || !rules["roles"].members().empty()) return {};
  for (const Value& application : applications.items())
    if (application["id"] == command["application_id"] && is_allowed(application["permissions"])) return {};
  return needed->bits == 0 ? Permissions{1 << ADMINISTRATOR} : *needed;
}

CommandOption option_from(const Value& record) {
  CommandOption option{.type = taken<uint64_t>(record["type"]).value_or(option_type::TEXT),
                       .name = std::string(record["name"].text()),
                       .description = std::string(record["description"].text()),
                       .required = record["required"].boolean()};
  for (const Value& choice : record["choices"].items())
    option.choices.push_back({std::string(choice["name"].text()), choice["value"]});
  return option;
}

// `level` is the command, a group or a sub-command. Only what has nothing below it can be run.
void add_runnable(CommandIndex& index, SlashCommand command, const Value& level) {
  bool is_runnable = taken<uint64_t>(level["type"]) != option_type::GROUP;
  std::vector<CommandOption> options;
  for (const Value& record : level["options"].items()) {
    CommandOption option = option_from(record);
    if (option.type != option_type::SUB_COMMAND && option.type != option_type::GROUP) {
      options.push_back(std::move(option));
    } else if (command.path.empty() ||
               (taken<uint64_t>(level["type"]) == option_type::GROUP && command.path.size() == 1)) {
      is_runnable = false;
      SlashCommand below = command;
      below.path.push_back(std::move(option.name));
      add_runnable(index, std::move(below), record);
    }
  }
  if (!is_runnable) return;
  command.description = level["description"].text();
  command.options = std::move(options);
  index.commands.push_back(std::make_shared<SlashCommand>(std::move(command)));
}

}

std::string command_display_name(const SlashCommand& command) {
  std::string name = "/" + command.name;
  for (const std::string& step : command.path) name += " " + step;
  return name;
}

std::string choice_text(const CommandChoice& choice) {
  return choice.value.kind() == json::Kind::Text ? std::string(choice.value.text()) : to_text(choice.value);
}

bool read(json::Reader& reader, CommandIndex& index) {
  const Value root = reader.value();
  for (const Value& command : root["application_commands"].items()) {
    if (command["name"].text().empty() || taken<uint64_t>(command["type"]).value_or(CHAT_INPUT) != CHAT_INPUT) continue;
    add_runnable(index,
                 {.application = application_of(command, root["applications"]),
                  .name = std::string(command["name"].text()),
                  .needed = needed_for(command, root["applications"]),
                  .record = std::make_shared<Value>(command)},
                 command);
  }
  return !reader.failed();
}

}
