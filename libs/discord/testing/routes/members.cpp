#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"
#include "discord/testing/voice_states.h"

namespace discord::testing {
namespace {

using json::Value;
using enum model::Permission;

enum { AUDIT_KICK = 20, AUDIT_UPDATE = 24 };
constexpr int BY_INVITE = 5;

// The permission that is needed to set a field of somebody else.
struct Field {
  std::string_view name;
  Permission needs;
  bool needs_higher_rank;
};
constexpr Field FIELDS[] = {
    {"nick", MANAGE_NICKNAMES, true}, {"communication_disabled_until", MODERATE_MEMBERS, true},
    {"roles", MANAGE_ROLES, false},   {"mute", MUTE_MEMBERS, false},
    {"deaf", DEAFEN_MEMBERS, false},  {"flags", MODERATE_MEMBERS, false},
};

Snowflake member_in_path(const Call& call, const Guild& guild) {
  const Snowflake person = call.person(1).id;
  if (!guild.members.contains(person)) refuse(404, "Unknown Member", 10007);
  return person;
}

// With a query, only the members whose names match.
Answer list(Call& call) {
  const Guild& guild = call.guild();
  std::vector<Value> members;
  for (const auto& [person, kept] : guild.members)
    if (Value member = member_record(call.world, guild, person); is_called(member, call.query("query")))
      members.push_back(std::move(member));
  return ok(call.page(std::move(members), "user", 1));
}

// Sorted by when people joined, or by the age of their accounts. Odd numbers begin with the newest, even ones with the
// oldest.
enum { BY_JOINING_LAST = 1, BY_JOINING_FIRST, BY_NEWEST_ACCOUNT, BY_OLDEST_ACCOUNT };

Answer search(Call& call) {
  const Guild& guild = call.guild();
  require(permissions_in(guild, call.me->id)
              .has_any({KICK_MEMBERS, BAN_MEMBERS, MANAGE_GUILD, MANAGE_ROLES, MODERATE_MEMBERS}));
  const auto wanted = [&](const char* by) { return call.body["and_query"][by]["or_query"].items(); };
  std::vector<Value> found;
  for (const auto& [person, kept] : guild.members) {
    Value member = member_record(call.world, guild, person);
    if (!wanted("usernames").empty() && !member["user"]["username"].text().contains(wanted("usernames").front().text()))
      continue;
    if (!wanted("user_id").empty() && id_of(wanted("user_id").front()) != person) continue;
    found.push_back(json::object({{"member", std::move(member)}}));
    if (person == id_of(guild.record["owner_id"])) continue;
    found.back().set("join_source_type", BY_INVITE);
    if (guild.id == KITCHEN) found.back().set("source_invite_code", "kitchen");
  }
  const uint64_t sort = call.body["sort"].integer().value_or(BY_JOINING_LAST);
  const auto place_of = [sort](const Value& row) {
    const Value& member = row["member"];
    return std::pair(sort <= BY_JOINING_FIRST ? member["joined_at"].text() : "", id_of(member["user"]["id"]));
  };
  std::ranges::sort(found, {}, place_of);
  if (sort % 2) std::ranges::reverse(found);
  const size_t total = found.size();
  // Compared by place, since the last member shown may have left meanwhile.
  if (const Value& last = call.body[sort % 2 ? "before" : "after"]; !last.is_null()) {
    const std::string joined =
        timestamp(int64_t(last["guild_joined_at"].integer().value_or(0) / 1000) - std::time(nullptr));
    const std::pair<std::string_view, Snowflake> end{joined, id_of(last["user_id"])};
    std::erase_if(found, [&](const Value& row) { return sort % 2 ? place_of(row) >= end : place_of(row) <= end; });
  }
  found.resize(std::min<size_t>(found.size(), call.body["limit"].integer().value_or(25)));
  return ok(json::object({{"members", std::move(found)}, {"total_result_count", total}}));
}

Answer get(Call& call) {
  const Guild& guild = call.guild();
  return ok(member_record(call.world, guild, member_in_path(call, guild)));
}

void require_in_voice(const Call& call, const Guild& guild, Snowflake person) {
  const VoiceState* const state = voice_state_of(call.world, person);
  if (!state || state->guild != guild.id) refuse(400, "Target user is not connected to voice.", 40032);
}

// Moves somebody to another voice channel or, if the channel is null, out of voice.
void move_in_voice(Call& call, const Guild& guild, Snowflake person) {
  require(permissions_in(guild, call.me->id).has(MOVE_MEMBERS));
  require_in_voice(call, guild, person);
  if (call.body["channel_id"].is_null()) return leave_voice(call.world, person);
  const auto channel = call.world.channels.find(id_of(call.body["channel_id"]));
  if (channel == call.world.channels.end() || channel->second.guild != guild.id) refuse(404, "Unknown Channel", 10003);
  const VoiceState& state = *voice_state_of(call.world, person);
  join_voice(call.world, channel->second, person, state.session,
             only(state.flags, {"self_mute", "self_deaf", "self_video"}));
}

Answer change(Call& call) {
  Guild& guild = call.guild();
  const Snowflake person = member_in_path(call, guild), me = call.me->id;
  const Permissions mine = permissions_in(guild, me);
  Value fields;
  for (const auto& [name, needs, needs_higher_rank] : FIELDS) {
    if (!call.body.has(name)) continue;
    if (name == "nick" && person == me)
      require(mine.has_any({CHANGE_NICKNAME, MANAGE_NICKNAMES}));
    else
      require(mine.has(needs) && (!needs_higher_rank || rank(guild, me) > rank(guild, person)));
    fields.set(std::string(name), call.body[name]);
  }
  if (fields.has("mute") || fields.has("deaf")) require_in_voice(call, guild, person);
  require_text(fields, "nick", 0, 32);
  if (fields["nick"] == Value("")) fields.set("nick", nullptr);
  if (call.body.has("channel_id")) move_in_voice(call, guild, person);
  if (person == me) {
    Value& profile = call.me->documents.try_emplace("profile " + to_string(guild.id), json::object({})).first->second;
    profile = merged(profile, only(call.body, {"pronouns", "bio"}));
  }
  const Value before = guild.members.at(person);
  change_member(call.world, guild, person, fields);
  audit(call, guild, {AUDIT_UPDATE, person, before, guild.members.at(person)});
  return ok(member_record(call.world, guild, person));
}

Answer kick(Call& call) {
  Guild& guild = call.guild(KICK_MEMBERS);
  const Snowflake person = member_in_path(call, guild);
  require(rank(guild, call.me->id) > rank(guild, person));
  remove_member(call.world, guild, person);
  audit(call, guild, {.action = AUDIT_KICK, .target = person});
  return done();
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/guilds/:/members", list},
    {"GET", "/guilds/:/members/search", list},
    {"POST", "/guilds/:/members-search", search},
    {"GET", "/guilds/:/members/:", get},
    {"PATCH", "/guilds/:/members/:", change},
    {"DELETE", "/guilds/:/members/:", kick},
};
// clang-format on

}

extern const Subject MEMBERS{.routes = ROUTES};

}
