// The kitchen's application, Sous Chef. It answers "/order" with a form, and "/menu" with buttons and a list to choose
// from. To all else, even clicks on those, it answers with what it was given.
#include <fmt/format.h>

#include "base/json/parse.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

constexpr char BOT[] = "souschef";
constexpr int APPLICATION_COMMAND = 2, COMPONENT = 3, MODAL_SUBMIT = 5, COMMAND_ANSWER = 20;

constexpr char COMMANDS[] = R"([
  {"id": "901", "name": "order", "description": "Order something from the kitchen"},
  {"id": "902", "name": "timer", "description": "Set a kitchen timer", "options": [
    {"type": 4, "name": "minutes", "description": "How long it runs", "required": true},
    {"type": 3, "name": "sound", "description": "What it sounds like",
     "choices": [{"name": "Bell", "value": "bell"}, {"name": "Whistle", "value": "whistle"}]},
    {"type": 5, "name": "repeat", "description": "Start again at the end"},
    {"type": 6, "name": "cook", "description": "Who is called"},
    {"type": 7, "name": "channel", "description": "Where it rings"},
    {"type": 8, "name": "role", "description": "Who else is called"}]},
  {"id": "903", "name": "pantry", "description": "The pantry", "options": [
    {"type": 1, "name": "list", "description": "See what is left"},
    {"type": 2, "name": "shelf", "description": "The shelves", "options": [
      {"type": 1, "name": "add", "description": "Put something on a shelf", "options": [
        {"type": 3, "name": "item", "description": "What it is", "required": true},
        {"type": 10, "name": "kilos", "description": "What it weighs"},
        {"type": 11, "name": "photo", "description": "What it looks like"}]}]}]},
  {"id": "904", "name": "menu", "description": "See what there is today"},
  {"id": "905", "name": "evict", "description": "Throw a guest out", "default_member_permissions": "2"}
])";

constexpr char MENU[] = R"({"content": "Today's menu", "components": [
  {"type": 1, "id": 1, "components": [
    {"type": 2, "id": 2, "custom_id": "soup", "style": 1, "label": "Soup"},
    {"type": 2, "id": 3, "custom_id": "salad", "style": 2, "label": "Salad", "emoji": {"id": null, "name": "🥗"}},
    {"type": 2, "id": 4, "custom_id": "order", "style": 3, "label": "Something else"},
    {"type": 2, "id": 5, "custom_id": "fish", "style": 4, "label": "Fish", "disabled": true}]},
  {"type": 1, "id": 6, "components": [
    {"type": 3, "id": 7, "custom_id": "bread", "placeholder": "Which bread?", "options": [
      {"label": "Rye", "value": "rye", "description": "Baked this morning"},
      {"label": "Wheat", "value": "wheat"}, {"label": "None", "value": "none"}]}]}
]})";

constexpr char ORDER_FORM[] = R"({"custom_id": "order", "title": "Your Order", "components": [
  {"type": 10, "id": 1, "content": "The kitchen closes at ten."},
  {"type": 18, "id": 2, "label": "Dish", "component":
    {"type": 4, "id": 3, "custom_id": "dish", "style": 1, "required": true, "min_length": 3, "placeholder": "Soup"}},
  {"type": 18, "id": 4, "label": "Sides", "description": "Two at most.", "component":
    {"type": 3, "id": 5, "custom_id": "sides", "max_values": 2, "options": [
      {"label": "Bread", "value": "bread", "description": "Baked this morning"},
      {"label": "Salad", "value": "salad"}, {"label": "Rice", "value": "rice"}]}},
  {"type": 18, "id": 6, "label": "How it should look", "component":
    {"type": 19, "id": 7, "custom_id": "looks", "min_values": 0, "max_values": 2, "file_types": ["image"]}}
]})";

Value application(const Person& bot) {
  return object({{"id", bot.id}, {"bot_id", bot.id}, {"name", bot.user["global_name"]}, {"icon", nullptr}});
}

Answer no_commands(Call&) {
  return ok(object({{"applications", json::list()}, {"application_commands", json::list()}, {"version", "1"}}));
}

Answer guild_commands(Call& call) {
  const Person* bot = call.world.person_by_name(BOT);
  if (call.guild().id != KITCHEN || !bot) return no_commands(call);
  const Value table = *json::parse(COMMANDS);
  Value commands = json::list();
  for (const Value& command : table.items())
    commands.push(merged(command, object({{"type", 1}, {"application_id", bot->id}, {"version", "1"}})));
  return ok(object(
      {{"applications", json::list({application(*bot)})}, {"application_commands", commands}, {"version", "1"}}));
}

// "pantry shelf add item=\"salt\""
std::string command_line(const Value& level) {
  std::string line(level["name"].text());
  if (level.has("value")) line += "=" + to_text(level["value"]);
  for (const Value& option : level["options"].items()) line += " " + command_line(option);
  return line;
}

std::string order_line(const Value& form) {
  std::string line = "order";
  for (const Value& label : form["components"].items()) {
    const Value& field = label["component"];
    line += fmt::format(" {}={}", field["custom_id"].text(), to_text(field[field.has("value") ? "value" : "values"]));
  }
  for (const Value& file : form["attachments"].items()) line += fmt::format(" {}", file["filename"].text());
  return line;
}

std::string line_about(std::optional<uint64_t> type, const Value& data) {
  if (type == MODAL_SUBMIT) return order_line(data);
  if (type != COMPONENT) return command_line(data);
  return std::string(data["custom_id"].text()) + (data.has("values") ? "=" + to_text(data["values"]) : "");
}

Answer interact(Call& call) {
  Person* bot = call.world.person_by_name(BOT);
  if (!bot || id_of(call.body["application_id"]) != bot->id) refuse(404, "Unknown Application", 10002);
  const auto channel = call.world.channels.find(id_of(call.body["channel_id"]));
  if (channel == call.world.channels.end()) refuse(404, "Unknown Channel", 10003);
  if (channel->second.record["thread_metadata"]["archived"].boolean()) refuse(400, "Thread is archived", 50083);
  require_text(call.body, "session_id", 1, 100);

  const Value& data = call.body["data"];
  const auto type = call.body["type"].integer();
  const Value which = object({{"id", new_id()}, {"nonce", call.body["nonce"]}});
  call.world.tell(call.me->id, "INTERACTION_CREATE", which);
  call.world.tell(call.me->id, "INTERACTION_SUCCESS", which);
  const std::string_view name = data[type == COMPONENT ? "custom_id" : "name"].text();
  if (type != MODAL_SUBMIT && name == "order") {
    const Value where = object({{"channel_id", channel->first}, {"application", application(*bot)}});
    call.world.tell(call.me->id, "INTERACTION_MODAL_CREATE", merged(merged(*json::parse(ORDER_FORM), which), where));
    return done();
  }
  const Value asked = object({{"id", which["id"]}, {"type", type}, {"name", name}, {"user", user_record(*call.me)}});
  const Value about = object({{"type", COMMAND_ANSWER}, {"application_id", bot->id}, {"interaction_metadata", asked}});
  const Value answer = type == APPLICATION_COMMAND && name == "menu"
                           ? *json::parse(MENU)
                           : object({{"content", "Noted: " + line_about(type, data)}});
  post_message(call.world, channel->second, *bot, merged(answer, about));
  return done();
}

void furnish_bot(World& world) {
  world.add_person(BOT, BOT).user = object({{"global_name", "Sous Chef"}, {"bot", true}});
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/guilds/:/application-command-index", guild_commands},
    {"GET", "/channels/:/application-command-index", no_commands},
    {"GET", "/users/@me/application-command-index", no_commands},
    {"POST", "/interactions", interact},
};
// clang-format on

}

extern const Subject INTERACTIONS{.routes = ROUTES, .furnish = furnish_bot};

}
