/*
 * Checks the bodies of commands and forms against the JSON that they are read from. Each case
 * parses a sample as the service would send it, fills in answers, builds the request and compares
 * its body. No request is sent.
 */
#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "base/json/reader.h"
#include "discord/routes/interactions.h"

namespace discord::routes {
namespace {

using json::Value;

Value parsed(std::string_view text) {
  return json::parse(text).value();
}

// Has no guild, so that a guild_id in the data can only have come from the command.
const Interaction IN_A_DM{.channel = {5}, .application = {7}, .session_id = "s", .nonce = "9"};

TEST_CASE("an index lists what can be run, and a sub-command's options are sent inside its group") {
  // Application 8 isn't among the applications, so its command is listed under "App". The command
  // of type 2 and the group without sub-commands don't appear, while coin and many each get an
  // entry of their own.
  const auto index = parsed(R"({"applications": [{"id": "7", "name": "Dice"}], "application_commands": [
    {"id": "1", "application_id": "8", "name": "plain"},
    {"id": "2", "application_id": "7", "name": "of the user menu", "type": 2},
    {"id": "3", "application_id": "7", "name": "roll", "type": 1, "version": "4", "guild_id": "6", "options": [
      {"type": 1, "name": "coin"}, {"type": 2, "name": "empty"},
      {"type": 2, "name": "dice", "options": [
        {"type": 1, "name": "many", "options": [{"type": 4, "name": "count"}, {"name": "note"}]}]}]}]})")
                         .as<CommandIndex>();
  std::vector<std::string> listed;
  for (const auto& command : index.value().commands)
    listed.push_back(command->application.name + command_display_name(*command));
  // Has to hold before the next step, which takes the entry at index 2.
  REQUIRE(listed == std::vector<std::string>{"App/plain", "Dice/roll coin", "Dice/roll dice many"});

  // One value for each option of many: count is 3, and note has none, so it is missing from the
  // options expected below.
  const Value body = *run_command(IN_A_DM, *index->commands[2], {Value(3), std::nullopt}).body;
  CHECK(body["type"] == Value(2));
  CHECK(body["guild_id"].is_null());
  CHECK(body["data"]["guild_id"].text() == "6");
  CHECK(body["data"]["version"].text() == "4");
  CHECK(body["data"]["options"] == parsed(R"([{"name": "dice", "type": 2, "options": [
    {"name": "many", "type": 1, "options": [{"name": "count", "type": 4, "value": 3}]}]}])"));
}

TEST_CASE("a form goes back in the shape it came in, its files numbered across fields") {
  // The button beside the text input and the component of type 5 are dropped in reading. That
  // leaves five fields: the text, the input, the select menu and the two uploads.
  ModalForm form =
      modal_form_from(parsed(R"({"id": "1", "custom_id": "c", "channel_id": "5", "application": {"id": "7"},
    "components": [
      {"type": 10, "content": "Hello"},
      {"type": 1, "components": [{"type": 4, "custom_id": "old"}, {"type": 2}]},
      {"type": 18, "component": {"type": 3, "id": 4, "custom_id": "pick", "options": [
        {"label": "A", "value": "a"}, {"label": "B", "value": "b", "default": true}]}},
      {"type": 18, "component": {"type": 19, "custom_id": "first", "max_values": 25}},
      {"type": 18, "component": {"type": 5, "custom_id": "unknown"}},
      {"type": 18, "component": {"type": 19, "custom_id": "second"}}]})"))
          .value();
  REQUIRE(form.fields.size() == 5);
  // The form asks for up to 25 files, but the limit is kept at 10.
  CHECK(std::get<UploadInput>(form.fields[3].input).max_files == 10);
  // Two files in the first upload and one in the second should give the places 0, 1 and then 2.
  std::get<UploadInput>(form.fields[3].input).files = {{.name = "a"}, {.name = "b"}};
  std::get<UploadInput>(form.fields[4].input).files = {{.name = "c"}};
  // The displayed text isn't sent back, the untouched input is null, and the menu answers with its
  // default, "b". Attachments were null, so the field is missing.
  CHECK((*submit_form(IN_A_DM, form, {}).body)["data"] == parsed(R"({"id": "1", "custom_id": "c", "components": [
    {"type": 1, "components": [{"type": 4, "custom_id": "old", "value": null}]},
    {"type": 18, "component": {"type": 3, "id": 4, "custom_id": "pick", "values": ["b"]}},
    {"type": 18, "component": {"type": 19, "custom_id": "first", "values": [0, 1]}},
    {"type": 18, "component": {"type": 19, "custom_id": "second", "values": [2]}}]})"));
  // A channel id that isn't a number yields no form.
  CHECK_FALSE(modal_form_from(parsed(R"({"channel_id": "+", "application": {"id": "7"}})")));
}

}
}
