// The App Directory. An app that is added joins the guild as a bot.
#include <algorithm>

#include "base/json/parse.h"
#include "base/text/characters.h"
#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

constexpr char COLLECTIONS[] = R"([
  {"id": "802", "position": 2, "title": "Keep your server tidy", "application_directory_collection_items": [
    {"application": {"id": "813", "name": "Dishwasher", "icon": null, "description": "Clears old messages away.",
      "custom_install_url": "https://dishwasher.example/install"}}]},
  {"id": "801", "position": 1, "title": "Staff picks", "application_directory_collection_items": [
    {"application": {"id": "811", "name": "Egg Timer", "icon": "egg", "is_verified": true,
      "description": "Timers & reminders for every channel.\nSet one with /timer, and it calls you when the time is up.",
      "terms_of_service_url": "https://eggtimer.example/terms", "privacy_policy_url": "https://eggtimer.example/privacy",
      "integration_types_config": {"0": {"oauth2_install_params": {"scopes": ["bot"], "permissions": "2048"}}}}},
    {"application": {"id": "812", "name": "Kitchen Radio", "icon": "radio", "description": "Music while you cook."}}]}
])";

std::vector<Value> all_apps() {
  const Value collections = *json::parse(COLLECTIONS);
  std::vector<Value> apps;
  for (const Value& collection : collections.items())
    for (const Value& item : collection["application_directory_collection_items"].items())
      apps.push_back(item["application"]);
  return apps;
}

Answer collections(Call&) {
  return ok(*json::parse(COLLECTIONS));
}

Answer search(Call& call) {
  const std::string query = text::lower(call.query("query"));
  Value results = json::list();
  for (const Value& app : all_apps())
    if (text::lower(app["name"].text()).contains(query) || text::lower(app["description"].text()).contains(query))
      results.push(object({{"type", 1}, {"data", app}}));
  return ok(object({{"result_count", results.items().size()}, {"num_pages", 1}, {"results", results}}));
}

Answer authorize(Call& call) {
  constexpr int AUDIT_BOT_ADD = 28;
  const std::vector<Value> apps = all_apps();
  const auto app = std::ranges::find(apps, call.query("client_id"), [](const Value& one) { return one["id"].text(); });
  if (app == apps.end()) refuse(404, "Unknown Application", 10002);
  const std::string guild_id(call.body["guild_id"].text());
  call.parts = {guild_id};
  Guild& guild = call.guild(model::MANAGE_GUILD);

  const std::string name((*app)["name"].text());
  Person* known = call.world.person_by_name(name);
  Person& bot = known ? *known : call.world.add_person(name, name);
  bot.user.set("bot", true);
  if (!guild.members.contains(bot.id)) add_member(call.world, guild, bot.id);
  audit(call, guild, {.action = AUDIT_BOT_ADD, .target = bot.id});
  return ok(object({{"location", call.world.address + "/oauth2/authorized"}}));
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/application-directory-static/collections", collections},
    {"GET", "/application-directory-static/search", search},
    {"POST", "/oauth2/authorize", authorize},
};
// clang-format on

}

extern const Subject DIRECTORY{.routes = ROUTES};

}
