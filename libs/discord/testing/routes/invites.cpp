#include <algorithm>

#include "base/json/parse.h"
#include "base/text/strings.h"
#include "discord/model/channel.h"
#include "discord/model/message_type.h"
#include "discord/testing/collection.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

constexpr std::string_view NEW_INVITE = R"({"max_age": 86400, "max_uses": 0, "temporary": false, "flags": 0})";

Value with_places(const World& world, const Guild& guild, Value invite) {
  invite.set("guild", only(guild.record,
                           {"id", "name", "splash", "banner", "description", "icon", "features", "verification_level",
                            "vanity_url_code", "nsfw_level", "nsfw", "premium_subscription_count"}));
  if (const auto channel = world.channels.find(id_of(invite["channel_id"])); channel != world.channels.end())
    invite.set("channel", only(channel->second.record, {"id", "type", "name"}));
  return invite;
}

Value issued(const World& world, const Guild& guild, const Person& inviter, std::string code, const Value& wishes) {
  const auto max_age = int64_t(wishes["max_age"].integer().value_or(0));
  return with_places(world, guild,
                     merged(wishes, object({{"type", 0},
                                            {"code", std::move(code)},
                                            {"guild_id", guild.id},
                                            {"inviter", user_record(inviter)},
                                            {"uses", 0},
                                            {"created_at", timestamp()},
                                            {"expires_at", max_age ? Value(timestamp(max_age)) : Value()}})));
}

constexpr uint64_t FOR_GUESTS = 1 << 0, WITHOUT_APPLYING = 1 << 3;

bool has_flag(const Value& invite, uint64_t flag) {
  return invite["flags"].integer().value_or(0) & flag;
}

void complete(Call& call, Guild& guild, Value& invite, bool is_new) {
  if (is_new && has_flag(invite, FOR_GUESTS) &&
      call.channel().record["type"].integer() != uint64_t(model::ChannelType::Voice))
    refuse(400, "Invalid Form Body", 50035);
  if (is_new) invite = issued(call.world, guild, *call.me, "i" + text::random_hex(4), invite);
}

constexpr Collection INVITE_LIST{
    .name = "invites",
    .path = "/channels/:/invites",
    .record_path = "/invites/:",
    .key = "code",
    .needs = model::MANAGE_GUILD,
    .creating_needs = model::CREATE_INSTANT_INVITE,
    .defaults = NEW_INVITE,
    .complete = complete,
    .dispatch = {.created = "INVITE_CREATE", .removed = "INVITE_DELETE"},
    .audit = {.created = 40, .removed = 42},
    .unknown = "Unknown Invite",
    .unknown_code = 10006,
};

bool is_valid(const Value& invite) {
  const uint64_t most = invite["max_uses"].integer().value_or(0);
  const bool has_expired = !invite["expires_at"].is_null() && invite["expires_at"].text() <= timestamp();
  return !has_expired && (most == 0 || invite["uses"].integer() < most);
}

// Anybody who has the code may use it.
std::pair<Guild&, Value&> invite_in_path(const Call& call) {
  for (auto& [id, guild] : call.world.guilds)
    if (Value* invite = find_record(guild, INVITE_LIST, call.parts[0]); invite && is_valid(*invite))
      return {guild, *invite};
  refuse(404, INVITE_LIST.unknown, INVITE_LIST.unknown_code);
}

Answer look_up(Call& call) {
  const auto [guild, invite] = invite_in_path(call);
  const auto is_online = [&](const auto& member) { return !call.world.people.at(member.first).presence.is_null(); };
  return ok(merged(with_places(call.world, guild, invite),
                   object({{"approximate_member_count", guild.members.size()},
                           {"approximate_presence_count", std::ranges::count_if(guild.members, is_online)}})));
}

void welcome(Call& call, const Guild& guild) {
  constexpr uint64_t WITHOUT_WELCOMES = 1;  // of the system channel's flags
  const auto channel = call.world.channels.find(id_of(guild.record["system_channel_id"]));
  if (channel == call.world.channels.end() ||
      guild.record["system_channel_flags"].integer().value_or(0) & WITHOUT_WELCOMES)
    return;
  post_message(call.world, channel->second, *call.me, object({{"type", model::message_type::JOINED}}));
}

// People who come to such a server only ask to join it, unless the invite lets them in.
bool takes_applications(const Guild& guild) {
  const auto has = [&](const char* feature) { return std::ranges::count(guild.record["features"].items(), feature); };
  return has("MEMBER_VERIFICATION_GATE_ENABLED") && !has("PREVIEW_ENABLED");
}

Answer join(Call& call) {
  const auto [guild, invite] = invite_in_path(call);
  if (guild.record["incidents_data"]["invites_disabled_until"].text() > timestamp())
    return error(403, "Invites to this server are paused. Please try again later.", 0);
  for (const Value& ban : guild.collections["bans"])
    if (id_of(ban["user"]["id"]) == call.me->id) return error(403, "The user is banned from this guild.", 40007);
  const bool is_new = !guild.members.contains(call.me->id), must_apply = takes_applications(guild);
  if (is_new && !has_flag(invite, FOR_GUESTS) && (!must_apply || has_flag(invite, WITHOUT_APPLYING))) {
    invite.set("uses", invite["uses"].integer().value_or(0) + 1);
    add_member(call.world, guild, call.me->id);
    welcome(call, guild);
  }
  Value answer = with_places(call.world, guild, invite);
  if (!must_apply) answer.set("new_member", is_new);
  return ok(std::move(answer));
}

// People who manage a channel can see and revoke its invites.
Answer list_of_channel(Call& call) {
  const Channel& channel = call.channel(model::MANAGE_CHANNELS);
  if (!channel.guild) return ok(json::list());
  std::vector<Value> invites = call.world.guilds.at(*channel.guild).collections[INVITE_LIST.name];
  std::erase_if(invites, [&](const Value& invite) { return id_of(invite["channel_id"]) != channel.id; });
  return ok(invites);
}

Answer revoke(Call& call) {
  for (auto& [id, guild] : call.world.guilds) {
    const Value* const kept = find_record(guild, INVITE_LIST, call.parts[0]);
    if (!kept) continue;
    require(permissions_in(guild, call.me->id).has_any({model::MANAGE_GUILD, model::MANAGE_CHANNELS}));
    const Value invite = *kept;
    remove_record(call, guild, INVITE_LIST, call.parts[0]);
    return ok(invite);
  }
  refuse(404, INVITE_LIST.unknown, INVITE_LIST.unknown_code);
}

void furnish_invite(World& world) {
  Guild& kitchen = world.guilds.at(KITCHEN);
  const Value wishes = merged(*json::parse(NEW_INVITE), object({{"max_age", 0}, {"channel_id", GENERAL}}));
  kitchen.collections[INVITE_LIST.name].push_back(
      issued(world, kitchen, *world.person_by_name("ana"), "kitchen", wishes));
  const Value limited = merged(wishes, object({{"max_age", 7 * 86400}, {"max_uses", 10}, {"channel_id", RECIPES}}));
  kitchen.collections[INVITE_LIST.name].push_back(
      issued(world, kitchen, *world.person_by_name("dan"), "potluck", limited));
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/invites/:", look_up, true},
    {"POST", "/invites/:", join},
    {"DELETE", "/invites/:", revoke},
    {"GET", "/channels/:/invites", list_of_channel},
};
// clang-format on

}

extern const Subject INVITES{.routes = ROUTES, .collections = {&INVITE_LIST}, .furnish = furnish_invite};

}
