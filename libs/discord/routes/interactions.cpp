/*
 * Builds the requests that fetch lists of commands, and those that tell an application what the
 * user did. A click, a command and a form each make their own type and data, then go through
 * interact, which adds the fields they share and posts them all to one address. Helpers shape the
 * nested parts: the options of a command, and the fields of a form.
 */
#include "discord/routes/interactions.h"

#include "discord/model/lenient.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

// Takes the body by value and completes it. Without a guild, as in a direct conversation, guild_id
// is null.
Route<> interact(const Interaction& interaction, Value body) {
  body.set("nonce", interaction.nonce);
  body.set("guild_id", interaction.guild);
  body.set("channel_id", interaction.channel);
  body.set("application_id", interaction.application);
  body.set("session_id", interaction.session_id);
  return in_open_thread(interaction.channel, Route<>(Post, path("/interactions"), std::move(body)));
}

// The options are inside their sub-command, and that is inside its group.
Value nested_options(const SlashCommand& command, const std::vector<std::optional<Value>>& values) {
  // Values and options are matched by index, so there may not be more values than the command has
  // options.
  Value options = list();
  for (size_t i = 0; i < values.size(); ++i) {
    const CommandOption& option = command.options[i];
    if (values[i]) options.push(object({{"name", option.name}, {"type", option.type}, {"value", *values[i]}}));
  }
  // Wraps from the inside out. For the path dice, many, the options go into many as a sub-command,
  // and that into dice as a group. With an empty path they stay at the top.
  for (size_t depth = command.path.size(); depth > 0; --depth) {
    const uint8_t type = depth == command.path.size() ? option_type::SUB_COMMAND : option_type::GROUP;
    options = list({object({{"name", command.path[depth - 1]}, {"type", type}, {"options", options}})});
  }
  return options;
}

// A file is named by its place among all files of the form.
Value filled_in(const ModalField& field, size_t& files_before) {
  // Nulls are dropped before the answer is set, so that a null answer below is still sent.
  Value inner = without_nulls(object({{"custom_id", field.custom_id}, {"id", field.id}}));
  if (const auto* text = std::get_if<TextInput>(&field.input)) {
    inner.set("type", component_type::TEXT_INPUT);
    inner.set("value", null_if_empty(text->value));
    // A text input without a label goes back in an action row. Everything else ends up in a label.
    if (!text->in_label) return object({{"type", component_type::ACTION_ROW}, {"components", list({inner})}});
  } else if (const auto* select = std::get_if<SelectInput>(&field.input)) {
    inner.set("type", component_type::STRING_SELECT);
    inner.set("values", select->selected.empty() ? Value() : Value(select->selected));
  } else {
    // std::get throws for any other kind of field, so submit_form has to skip the TextDisplay ones
    // first.
    Value places = list();
    // The count is the caller's and runs on from field to field: after a field with two files,
    // numbered 0 and 1, the next one starts at 2.
    for (size_t left = std::get<UploadInput>(field.input).files.size(); left > 0; --left) places.push(files_before++);
    inner.set("type", component_type::FILE_UPLOAD);
    inner.set("values", std::move(places));
  }
  return object({{"type", component_type::LABEL}, {"component", std::move(inner)}});
}

}

Route<CommandIndex> guild_commands(Snowflake guild) {
  return {Get, path("/guilds/{}/application-command-index", guild)};
}

Route<CommandIndex> conversation_commands(Snowflake channel) {
  return {Get, path("/channels/{}/application-command-index", channel)};
}

Route<CommandIndex> own_commands() {
  return {Get, path("/users/@me/application-command-index")};
}

Route<> use_component(const Interaction& interaction, const ComponentUse& use) {
  // A button has no values, and without_nulls then leaves the field out.
  const Value component =
      object({{"component_type", use.component_type}, {"custom_id", use.custom_id}, {"values", use.values}});
  return interact(interaction, object({{"type", interaction_type::MESSAGE_COMPONENT},
                                       {"message_id", use.message},
                                       {"message_flags", use.message_flags},
                                       {"data", without_nulls(component)}}));
}

Route<> run_command(const Interaction& interaction, const SlashCommand& command,
                    const std::vector<std::optional<Value>>& values) {
  // The record has to be there: it is read without a check, and sent back whole as
  // application_command.
  const Value& record = *command.record;
  // Present when the shown name is a translation. The service is then sent the default name
  // instead.
  const std::string_view translated_from = record["name_default"].text();
  Value data = object({{"application_command", record},
                       {"attachments", list()},
                       {"id", record["id"]},
                       {"name", translated_from.empty() ? command.name : translated_from},
                       {"options", nested_options(command, values)},
                       {"type", model::taken<uint64_t>(record["type"]).value_or(1)},
                       {"version", record["version"]}});
  // The guild that the command belongs to, which is apart from the guild_id that interact sets for
  // where it is run.
  if (record["guild_id"].kind() == json::Kind::Text) data.set("guild_id", record["guild_id"]);
  return interact(
      interaction,
      object({{"type", interaction_type::APPLICATION_COMMAND}, {"analytics_location", "slash_ui"}, {"data", data}}));
}

Route<> submit_form(const Interaction& interaction, const ModalForm& form, const Value& attachments) {
  Value components = list();
  // One count for the whole form, in the order of its fields.
  size_t files = 0;
  for (const ModalField& field : form.fields)
    if (!std::holds_alternative<TextDisplay>(field.input)) components.push(filled_in(field, files));
  // Null attachments are left out below. Only the outer fields are looked at, so a null value
  // inside a component stays.
  const Value data = object(
      {{"id", form.id}, {"custom_id", form.custom_id}, {"components", components}, {"attachments", attachments}});
  return interact(interaction, object({{"type", interaction_type::MODAL_SUBMIT}, {"data", without_nulls(data)}}));
}

}
