#include "base/text/strings.h"
#include "discord/testing/collection.h"
#include "discord/testing/records.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

// The service keeps no audit log of templates.
constexpr std::string_view TEMPLATE_LIST = "templates";

Value snapshot(const World& world, const Guild& guild) {
  Value copy = only(guild.record, {"name", "description", "verification_level", "default_message_notifications",
                                   "explicit_content_filter", "preferred_locale", "afk_timeout"});
  Value channels = json::list();
  const Value records = channel_records(world, guild);
  for (const Value& channel : records.items())
    channels.push(only(channel, {"type", "name", "position", "topic", "permission_overwrites"}));
  return merged(copy, object({{"roles", role_records(guild)}, {"channels", std::move(channels)}}));
}

Value told(const World& world, const Guild& guild, Value copy) {
  copy.set("is_dirty", copy["serialized_source_guild"] == snapshot(world, guild) ? Value() : Value(true));
  return copy;
}

Value named(const Value& copy, const Value& body) {
  const Value changed = merged(copy, only(body, {"name", "description"}));
  require_text(changed, "name", 1, 100);
  if (!changed["description"].is_null()) require_text(changed, "description", 0, 120);
  return changed;
}

Value synced(const World& world, const Guild& guild, const Value& copy) {
  return merged(copy, object({{"serialized_source_guild", snapshot(world, guild)}, {"updated_at", timestamp()}}));
}

std::pair<Guild&, Value&> template_in_path(const Call& call) {
  Guild& guild = call.guild(model::MANAGE_GUILD);
  for (Value& copy : guild.collections[TEMPLATE_LIST])
    if (copy["code"].text() == call.parts[1]) return {guild, copy};
  refuse(404, "Unknown server template", 10057);
}

Answer list(Call& call) {
  Guild& guild = call.guild(model::MANAGE_GUILD);
  Value copies = json::list();
  for (const Value& copy : guild.collections[TEMPLATE_LIST]) copies.push(told(call.world, guild, copy));
  return ok(copies);
}

Answer create(Call& call) {
  Guild& guild = call.guild(model::MANAGE_GUILD);
  std::vector<Value>& copies = guild.collections[TEMPLATE_LIST];
  if (!copies.empty()) return error(400, "Guild already has a template", 30031);
  const Value fresh = object({{"code", text::random_hex(6)},
                              {"description", nullptr},
                              {"usage_count", 0},
                              {"creator_id", call.me->id},
                              {"creator", user_record(*call.me)},
                              {"created_at", timestamp()},
                              {"source_guild_id", guild.id}});
  copies.push_back(synced(call.world, guild, named(fresh, call.body)));
  return ok(told(call.world, guild, copies.back()));
}

Answer change(Call& call) {
  const auto [guild, copy] = template_in_path(call);
  copy = named(copy, call.body);
  return ok(told(call.world, guild, copy));
}

Answer sync(Call& call) {
  const auto [guild, copy] = template_in_path(call);
  copy = synced(call.world, guild, copy);
  return ok(told(call.world, guild, copy));
}

Answer remove(Call& call) {
  const auto [guild, copy] = template_in_path(call);
  const Answer answer = ok(told(call.world, guild, copy));
  guild.collections[TEMPLATE_LIST].clear();
  return answer;
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/guilds/:/templates", list},
    {"POST", "/guilds/:/templates", create},
    {"PATCH", "/guilds/:/templates/:", change},
    {"PUT", "/guilds/:/templates/:", sync},
    {"DELETE", "/guilds/:/templates/:", remove},
};
// clang-format on

}

extern const Subject TEMPLATES{.routes = ROUTES};

}
