// How a guild appears to outsiders: its profile with the tag, its widget and its own invite link.
#include <algorithm>

#include "base/text/strings.h"
#include "discord/testing/audit.h"
#include "discord/testing/collection.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

constexpr int AUDIT_GUILD_UPDATE = 1;

constexpr Document WIDGET{.name = "widget",
                          .path = "/guilds/:/widget",
                          .needs = model::MANAGE_GUILD,
                          .defaults = R"({"enabled": false, "channel_id": null})",
                          .audit = AUDIT_GUILD_UPDATE};

// These two documents have routes of their own.
constexpr Document TAG{.name = "tag", .defaults = R"({"tag": null, "badge": null, "badge_hash": null,
  "badge_color_primary": null, "badge_color_secondary": null, "visibility": 1})"};
constexpr Document VANITY{.name = "vanity", .defaults = R"({"code": null, "uses": 0})"};

Guild& guild_with_feature(const Call& call, std::string_view feature) {
  Guild& guild = call.guild(model::MANAGE_GUILD);
  require(std::ranges::count(guild.record["features"].items(), Value(feature)) > 0);
  return guild;
}

Value profile_record(const World& world, Guild& guild) {
  const auto is_online = [&](const auto& member) { return !world.people.at(member.first).presence.is_null(); };
  return merged(document(guild, TAG), object({{"id", guild.id},
                                              {"name", guild.record["name"]},
                                              {"icon_hash", guild.record["icon"]},
                                              {"description", guild.record["description"].text()},
                                              {"member_count", guild.members.size()},
                                              {"online_count", std::ranges::count_if(guild.members, is_online)},
                                              {"features", guild.record["features"]},
                                              {"traits", json::list()}}));
}

Answer get_profile(Call& call) {
  const auto guild = call.world.guilds.find(call.id(0));
  if (guild == call.world.guilds.end()) return error(404, "Unknown Guild", 10004);
  return ok(profile_record(call.world, guild->second));
}

void set_tag(Guild& guild, const Value& fields) {
  Value& tag = document(guild, TAG);
  tag = merged(tag, fields);
  tag.set("badge_hash", tag["badge"].is_null() ? Value() : Value(text::random_hex(16)));
  guild.record.set("profile",
                   tag["tag"].is_null() ? Value() : object({{"tag", tag["tag"]}, {"badge", tag["badge_hash"]}}));
}

Answer change_profile(Call& call) {
  Guild& guild = guild_with_feature(call, "GUILD_TAGS");
  if (!call.body["tag"].is_null()) require_text(call.body, "tag", 1, 4);
  const Value fields = only(call.body, {"tag", "badge", "badge_color_primary", "badge_color_secondary"});
  const Value before = document(guild, TAG);
  audit(call, guild, {AUDIT_GUILD_UPDATE, guild.id, before, merged(before, fields)});
  set_tag(guild, fields);
  tell_guild_changed(call.world, guild);
  return ok(profile_record(call.world, guild));
}

Answer wear_tag(Call& call) {
  Value worn;
  if (call.body["identity_enabled"].boolean()) {
    const auto guild = call.world.guilds.find(id_of(call.body["identity_guild_id"]));
    require(guild != call.world.guilds.end() && guild->second.members.contains(call.me->id));
    const Value& tag = guild->second.record["profile"];
    if (tag.is_null()) refuse_field("identity_guild_id", "This server has no tag.");
    worn = merged(tag, only(call.body, {"identity_guild_id", "identity_enabled"}));
  }
  change_user(call.world, *call.me, json::object({{"primary_guild", worn}}));
  return ok(user_record(*call.me));
}

Answer get_vanity(Call& call) {
  return ok(document(guild_with_feature(call, "VANITY_URL"), VANITY));
}

Answer change_vanity(Call& call) {
  Guild& guild = guild_with_feature(call, "VANITY_URL");
  require_text(call.body, "code", 2, 25);
  const Value& code = call.body["code"];
  const auto has_code = [&](const auto& other) { return other.second.record["vanity_url_code"] == code; };
  if (std::ranges::any_of(call.world.guilds, has_code))
    return error(400, "Invite code is either invalid or taken.", 50020);
  const Value before = guild.record;
  guild.record.set("vanity_url_code", code);
  audit(call, guild, {AUDIT_GUILD_UPDATE, guild.id, before, guild.record});
  tell_guild_changed(call.world, guild);
  return ok(document(guild, VANITY) = object({{"code", code}, {"uses", 0}}));
}

void furnish_perks(World& world) {
  Guild& kitchen = world.guilds.at(KITCHEN);
  Value features = kitchen.record["features"];
  for (const char* feature : {"GUILD_TAGS", "INVITE_SPLASH", "VANITY_URL"}) features.push(feature);
  kitchen.record.set("features", features);
  kitchen.record.set("vanity_url_code", "kitchen-table");
  document(kitchen, VANITY) = object({{"code", "kitchen-table"}, {"uses", 12}});
  set_tag(kitchen, object({{"tag", "YUM"}, {"badge", 3}}));
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/guilds/:/profile", get_profile},
    {"PATCH", "/guilds/:/profile", change_profile},
    {"PUT", "/users/@me/clan", wear_tag},
    {"GET", "/guilds/:/vanity-url", get_vanity},
    {"PATCH", "/guilds/:/vanity-url", change_vanity},
};
// clang-format on

}

extern const Subject GUILD_PROFILES{.routes = ROUTES, .documents = {&WIDGET}, .furnish = furnish_perks};

}
