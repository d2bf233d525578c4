#pragma once

#include <cstdint>
#include <vector>

#include "discord/model/modal_form.h"
#include "discord/model/slash_command.h"
#include "discord/routes/route.h"

// What the user asks of an application. The answer only says that the service has accepted the request. The gateway
// reports the result.
namespace discord::routes {

Route<CommandIndex> guild_commands(Snowflake guild);
Route<CommandIndex> conversation_commands(Snowflake channel);
Route<CommandIndex> own_commands();  // of the applications that the user has added to their account

struct Interaction {
  std::optional<Snowflake> guild;
  Snowflake channel, application;
  std::string session_id, nonce;
};

// A click on a button of an application's message, or a choice in its select menu.
struct ComponentUse {
  Snowflake message;
  uint64_t message_flags = 0;
  uint8_t component_type = 0;
  std::string custom_id;
  std::optional<std::vector<std::string>> values;
};
Route<> use_component(const Interaction&, const ComponentUse&);

// A value for each of the command's options; none: left out.
Route<> run_command(const Interaction&, const SlashCommand&, const std::vector<std::optional<json::Value>>& values);

// `attachments`: the answer to the upload of files_of(form); null without files.
Route<> submit_form(const Interaction&, const ModalForm&, const json::Value& attachments);

}
