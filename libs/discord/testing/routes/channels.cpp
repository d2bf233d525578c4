#include <algorithm>

#include "discord/model/channel.h"
#include "discord/model/message_type.h"
#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::Value;
using enum model::Permission;

enum {
  AUDIT_CREATE = 10,
  AUDIT_UPDATE,
  AUDIT_DELETE,
  AUDIT_OVERWRITE_CREATE,
  AUDIT_OVERWRITE_UPDATE,
  AUDIT_OVERWRITE_DELETE
};

// Conversations have no audit log.
void audit_in(const Call& call, const Channel& channel, const AuditEntry& entry) {
  if (channel.guild) audit(call, call.world.guilds.at(*channel.guild), entry);
}

Value as_i_see_it(const Call& call, const Channel& channel) {
  return channel.guild ? channel.record : conversation_record(call.world, channel, call.me->id);
}

Value fields_in_body(const Call& call) {
  Value fields = call.body;
  for (const char* fixed : {"id", "guild_id"}) fields.remove(fixed);
  return fields;
}

Answer list(Call& call) {
  return ok(channel_records(call.world, call.guild()));
}

// In a category, the category's permissions count. The new channel gets its overwrites, unless others are sent.
Answer create(Call& call) {
  const auto parent = call.world.channels.find(id_of(call.body["parent_id"]));
  const Channel* const category = parent != call.world.channels.end() ? &parent->second : nullptr;
  Guild& guild = category ? call.guild() : call.guild(MANAGE_CHANNELS);
  require(!category ||
          (category->guild == guild.id && permissions_in(call.world, *category, call.me->id).has(MANAGE_CHANNELS)));
  require_text(call.body, "name", 1, 100);
  Value fields = fields_in_body(call);
  if (category && !fields.has("permission_overwrites"))
    fields.set("permission_overwrites", category->record["permission_overwrites"]);
  const Channel& channel = add_channel(call.world, guild, fields);
  audit(call, guild, {.action = AUDIT_CREATE, .target = channel.id, .after = channel.record});
  return ok(channel.record, 201);
}

Answer reorder(Call& call) {
  const Guild& guild = call.guild(MANAGE_CHANNELS);
  for (const Value& move : call.body.items()) {
    const auto channel = call.world.channels.find(id_of(move["id"]));
    if (channel == call.world.channels.end() || channel->second.guild != guild.id) continue;
    Value fields = only(move, {"position", "parent_id"});
    const auto parent = call.world.channels.find(id_of(move["parent_id"]));
    if (move["lock_permissions"].boolean() && parent != call.world.channels.end())
      fields.set("permission_overwrites", parent->second.record["permission_overwrites"]);
    change_channel(call.world, channel->second, fields);
  }
  return done();
}

Answer get(Call& call) {
  return ok(as_i_see_it(call, call.channel()));
}

// The person who began a thread may change it, too. Everybody who may write there may open it again.
Channel& managed_channel(const Call& call) {
  Channel& channel = call.channel();
  if (!channel.record.has("thread_metadata")) return call.channel(MANAGE_CHANNELS);
  const bool only_opens = call.body.members().size() == 1 && call.body["archived"] == Value(false);
  if (only_opens && !channel.record["thread_metadata"]["locked"].boolean())
    return call.channel(model::SEND_MESSAGES_IN_THREADS);
  return id_of(channel.record["owner_id"]) == call.me->id ? channel : call.channel(MANAGE_THREADS);
}

Answer change(Call& call) {
  const bool sets_overwrites = call.body.has("permission_overwrites");
  Channel& channel = sets_overwrites && call.body.members().size() == 1 ? call.channel() : managed_channel(call);
  require(!sets_overwrites || permissions_in(call.world, channel, call.me->id).has(MANAGE_ROLES));
  if (channel.guild && call.body.has("name")) require_text(call.body, "name", 1, 100);
  Value fields = fields_in_body(call);
  if (fields.has("archived")) {
    fields.set("thread_metadata", only(fields, {"archived"}));
    fields.remove("archived");
  }
  keep_picture(call.world, fields, "icon", "channel-icons/" + to_string(channel.id));
  const Value before = channel.record;
  change_channel(call.world, channel, fields);
  audit_in(call, channel, {AUDIT_UPDATE, channel.id, before, channel.record});
  if (!channel.guild && channel.record["name"] != before["name"])
    post_message(call.world, channel, *call.me,
                 object({{"type", model::message_type::NAME_CHANGED}, {"content", channel.record["name"]}}));
  if (!channel.guild && channel.record["icon"] != before["icon"])
    post_message(call.world, channel, *call.me, object({{"type", model::message_type::ICON_CHANGED}}));
  return ok(as_i_see_it(call, channel));
}

void leave(const Call& call, Channel& group) {
  leave_group(call.world, group, call.me->id);
  if (call.query("silent") != "true")
    post_message(
        call.world, group, *call.me,
        object({{"type", model::message_type::RECIPIENT_REMOVED}, {"mentions", json::list({user_record(*call.me)})}}));
}

void require_not_needed(const World& world, const Channel& channel) {
  if (!channel.guild) return;
  const Value& guild = world.guilds.at(*channel.guild).record;
  const bool is_community = std::ranges::count(guild["features"].items(), Value("COMMUNITY")) > 0;
  for (const char* needed : {"rules_channel_id", "public_updates_channel_id"})
    if (is_community && id_of(guild[needed]) == channel.id)
      refuse(400, "Cannot delete a channel required for Community guilds", 50074);
}

// Removing a group means leaving it. A direct conversation is only closed for the caller.
Answer remove(Call& call) {
  Channel& channel = managed_channel(call);
  require_not_needed(call.world, channel);
  const Value record = as_i_see_it(call, channel);
  audit_in(call, channel, {.action = AUDIT_DELETE, .target = channel.id, .before = record});
  if (channel.guild)
    remove_channel(call.world, channel);
  else if (channel.record["type"].integer() == int(model::ChannelType::GroupDm))
    leave(call, channel);
  else
    close_conversation(call.world, channel, call.me->id);
  return ok(record);
}

// PUT and DELETE
Answer set_overwrite(Call& call) {
  Channel& channel = call.channel(MANAGE_ROLES);
  Value before, after, overwrites = json::list();
  for (const Value& overwrite : channel.record["permission_overwrites"].items()) {
    if (id_of(overwrite["id"]) == call.id(1))
      before = overwrite;
    else
      overwrites.push(overwrite);
  }
  if (call.request.method == "PUT") {
    after = overwrite_record(merged(call.body, object({{"id", call.id(1)}})));
    overwrites.push(after);
  } else if (before.is_null()) {
    return error(404, "Unknown Overwrite", 10009);
  }
  change_channel(call.world, channel, object({{"permission_overwrites", overwrites}}));
  const int action = before.is_null()  ? AUDIT_OVERWRITE_CREATE
                     : after.is_null() ? AUDIT_OVERWRITE_DELETE
                                       : AUDIT_OVERWRITE_UPDATE;
  Value whose = object({{"id", call.id(1)}, {"type", to_text(merged(before, after)["type"])}});
  if (channel.guild)
    if (const auto& roles = call.world.guilds.at(*channel.guild).roles; roles.contains(call.id(1)))
      whose.set("role_name", roles.at(call.id(1))["name"]);
  audit_in(call, channel, {action, channel.id, before, after, whose});
  return done();
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/guilds/:/channels", list},
    {"POST", "/guilds/:/channels", create},
    {"PATCH", "/guilds/:/channels", reorder},
    {"GET", "/channels/:", get},
    {"PATCH", "/channels/:", change},
    {"DELETE", "/channels/:", remove},
    {"PUT", "/channels/:/permissions/:", set_overwrite},
    {"DELETE", "/channels/:/permissions/:", set_overwrite},
};
// clang-format on

}

extern const Subject CHANNELS{.routes = ROUTES};

}
