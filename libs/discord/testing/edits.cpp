#include "discord/testing/edits.h"

#include <algorithm>

#include "base/json/parse.h"
#include "discord/model/channel.h"
#include "discord/model/message_type.h"
#include "discord/testing/permissions.h"
#include "discord/testing/records.h"
#include "discord/testing/voice_states.h"

namespace discord::testing {
namespace {

using json::object, json::Value;
using enum model::Permission;

constexpr std::string_view NEW_GUILD = R"({"name": "", "icon": null, "description": null, "home_header": null,
  "splash": null, "discovery_splash": null, "features": [], "banner": null, "owner_id": null, "application_id": null,
  "region": "deprecated", "afk_channel_id": null, "afk_timeout": 300, "system_channel_id": null,
  "system_channel_flags": 0, "widget_enabled": false, "widget_channel_id": null, "verification_level": 0,
  "default_message_notifications": 0, "mfa_level": 0, "explicit_content_filter": 0, "max_presences": null,
  "max_members": 500000, "max_stage_video_channel_users": 50, "max_video_channel_users": 25, "vanity_url_code": null,
  "premium_tier": 0, "premium_subscription_count": 0, "preferred_locale": "en-US", "rules_channel_id": null,
  "safety_alerts_channel_id": null, "public_updates_channel_id": null, "premium_progress_bar_enabled": false,
  "nsfw": false, "nsfw_level": 0, "stickers": []})";

constexpr std::string_view NEW_ROLE = R"({"name": "new role", "permissions": "0", "position": 1, "color": 0,
  "colors": {"primary_color": 0, "secondary_color": null, "tertiary_color": null}, "hoist": false, "managed": false,
  "mentionable": false, "icon": null, "unicode_emoji": null, "flags": 0})";

constexpr std::string_view NEW_MEMBER = R"({"avatar": null, "banner": null, "communication_disabled_until": null,
  "flags": 0, "nick": null, "pending": false, "premium_since": null, "mute": false, "deaf": false})";

constexpr std::string_view NEW_CHANNEL = R"({"type": 0, "name": "", "flags": 0, "parent_id": null, "topic": null,
  "nsfw": false, "rate_limit_per_user": 0, "last_message_id": null, "permission_overwrites": []})";

constexpr std::string_view NEW_MESSAGE = R"({"type": 0, "content": "", "edited_timestamp": null, "tts": false,
  "flags": 0, "pinned": false, "mention_everyone": false, "mention_roles": [], "attachments": [], "embeds": [],
  "components": []})";

Value usual_permissions() {
  return permission_bits({CREATE_INSTANT_INVITE,
                          ADD_REACTIONS,
                          STREAM,
                          VIEW_CHANNEL,
                          SEND_MESSAGES,
                          EMBED_LINKS,
                          ATTACH_FILES,
                          READ_MESSAGE_HISTORY,
                          USE_EXTERNAL_EMOJIS,
                          CONNECT,
                          SPEAK,
                          USE_VAD,
                          CHANGE_NICKNAME,
                          USE_APPLICATION_COMMANDS,
                          CREATE_PUBLIC_THREADS,
                          USE_EXTERNAL_STICKERS,
                          SEND_MESSAGES_IN_THREADS,
                          USE_SOUNDBOARD,
                          SEND_VOICE_MESSAGES,
                          SEND_POLLS,
                          PIN_MESSAGES});
}

Snowflake given_or_new_id(const Value& fields) {
  return fields.has("id") ? id_of(fields["id"]) : new_id();
}

Value with_guild(Value record, const Guild& guild) {
  record.set("guild_id", guild.id);
  return record;
}

// A role has its colour twice, and its permissions always as text.
Value changed_role(const Value& before, const Value& fields) {
  Value role = merged(before, fields);
  role.set("permissions", std::to_string(id_of(role["permissions"]).value));
  const Value& primary = fields["colors"]["primary_color"];
  role.set("color", (primary.is_null() ? role["color"] : primary).integer().value_or(0));
  role.set("colors", merged(merged(before["colors"], fields["colors"]), object({{"primary_color", role["color"]}})));
  return role;
}

Value changed_channel(const Value& before, const Value& fields) {
  Value channel = merged(before, fields), overwrites = json::list(), tags = json::list();
  for (const Value& overwrite : channel["permission_overwrites"].items()) overwrites.push(overwrite_record(overwrite));
  channel.set("permission_overwrites", std::move(overwrites));
  for (const Value& tag : channel["available_tags"].items())
    tags.push(tag["id"].is_null() ? merged(tag, object({{"id", new_id()}})) : tag);
  if (channel.has("available_tags")) channel.set("available_tags", std::move(tags));
  if (const Value& old = before["thread_metadata"]; fields.has("thread_metadata")) {
    Value metadata = merged(old, fields["thread_metadata"]);
    if (metadata["archived"] != old["archived"]) metadata.set("archive_timestamp", timestamp());
    channel.set("thread_metadata", std::move(metadata));
  }
  return channel;
}

// Every member gets news of every channel: clients themselves hide those that can't be viewed.
void tell_of_channel(World& world, const Channel& channel, std::string_view change) {
  const std::string name = (channel.record.has("thread_metadata") ? "THREAD_" : "CHANNEL_") + std::string(change);
  if (channel.guild)
    for (const auto& [person, member] : world.guilds.at(*channel.guild).members)
      world.tell(person, name, thread_record(channel, person));
  for (const Snowflake person : channel.people) world.tell(person, name, conversation_record(world, channel, person));
}

// The people whom the text mentions: "<@id>".
Value mentions_in(const World& world, std::string_view content) {
  Value mentioned = json::list();
  for (const auto& [id, person] : world.people)
    if (content.contains("<@" + to_string(id) + ">")) mentioned.push(user_record(person));
  return mentioned;
}

// Somebody who may mention everyone may also mention roles that others can't.
Value calls_in(const World& world, const Channel& channel, Snowflake author, std::string_view content) {
  Value roles = json::list();
  if (!channel.guild) return object({});
  const bool may_call_all = permissions_in(world, channel, author).has(MENTION_EVERYONE);
  for (const auto& [id, role] : world.guilds.at(*channel.guild).roles)
    if (content.contains("<@&" + to_string(id) + ">") && (may_call_all || role["mentionable"].boolean()))
      roles.push(id);
  const bool names_all = content.contains("@everyone") || content.contains("@here");
  return object({{"mention_roles", std::move(roles)}, {"mention_everyone", may_call_all && names_all}});
}

void keep_thread_member(Channel& thread, Snowflake person) {
  const Value member = object({{"id", thread.id}, {"user_id", person}, {"join_timestamp", timestamp()}, {"flags", 1}});
  thread.documents["members"].set(to_string(person), member);
}

void tell_thread_members(World& world, const Channel& thread, Value change) {
  change.set("id", thread.id);
  change.set("guild_id", *thread.guild);
  change.set("member_count", thread.documents.at("members").members().size());
  world.tell_channel(thread, "THREAD_MEMBERS_UPDATE", change);
}

bool are_strangers(const World& world, const Person& one, Snowflake other) {
  return relationship(one, other) != RelationshipType::Friend &&
         std::ranges::none_of(world.guilds, [&](const auto& entry) {
           return entry.second.members.contains(one.id) && entry.second.members.contains(other);
         });
}

// What a stranger's first message changes in the conversation: it becomes a message request, and spam if there is a
// link.
Value request_fields(std::string_view content) {
  return object({{"is_message_request", true},
                 {"is_message_request_timestamp", timestamp()},
                 {"is_spam", content.contains("://")}});
}

bool has_muted(const Person& person, const Channel& conversation) {
  const auto settings = person.documents.find("notifications @me");
  return settings != person.documents.end() &&
         settings->second["channel_overrides"][to_string(conversation.id)]["muted"].boolean();
}

// Every message of a conversation that isn't muted counts as a mention.
bool mentions(const World& world, const Value& message, const Channel& channel, const Person& person) {
  const auto is_named = [&](const Value& user) { return id_of(user["id"]) == person.id; };
  if (std::ranges::any_of(message["mentions"].items(), is_named)) return true;
  if (!channel.guild)
    return message["type"].integer() != model::message_type::RECIPIENT_REMOVED && !has_muted(person, channel);
  const auto& members = world.guilds.at(*channel.guild).members;
  const auto member = members.find(person.id);
  if (member == members.end()) return false;
  const auto has = [&](const Value& role) { return std::ranges::count(member->second["roles"].items(), role) > 0; };
  return message["mention_everyone"].boolean() || std::ranges::any_of(message["mention_roles"].items(), has);
}

// Whether the message counts on that person's badge.
bool counts_for(const World& world, const Value& message, const Channel& channel, const Person& person) {
  const Snowflake author = id_of(message["author"]["id"]);
  const Value to_author = relationship_record(world, person, author);
  return person.id != author && mentions(world, message, channel, person) &&
         to_author["type"].integer() != int(RelationshipType::Blocked) && !to_author["user_ignored"].boolean() &&
         permissions_in(world, channel, person.id).has(VIEW_CHANNEL);
}

// The service sends old messages with people's present names.
void rename_in(Value& message, const Value& user) {
  const auto is_meant = [&](const Value& other) { return other["id"] == user["id"]; };
  if (is_meant(message["author"]) && !message.has("webhook_id")) message.set("author", user);
  if (std::ranges::none_of(message["mentions"].items(), is_meant)) return;
  Value mentions = json::list();
  for (const Value& mentioned : message["mentions"].items()) mentions.push(is_meant(mentioned) ? user : mentioned);
  message.set("mentions", std::move(mentions));
}

}

void change_user(World& world, Person& person, const Value& fields) {
  person.user = merged(person.user, fields);
  for (auto& [id, channel] : world.channels)
    for (Value& message : channel.messages) rename_in(message, user_record(person));
  // The people who uploaded an emoji or made an invite.
  for (auto& [id, guild] : world.guilds)
    for (auto& [name, records] : guild.collections)
      for (Value& record : records)
        for (const char* maker : {"user", "inviter"})
          if (id_of(record[maker]["id"]) == person.id) record.set(maker, user_record(person));
  world.tell(person.id, "USER_UPDATE", user_record(person));
  for (const auto& [id, guild] : world.guilds)
    if (guild.members.contains(person.id))
      world.tell_guild(guild, "GUILD_MEMBER_UPDATE", with_guild(member_record(world, guild, person.id), guild));
  const Value presence = merged(presence_record(person), object({{"user", user_record(person)}}));
  for (const auto& [id, type] : person.relationships)
    if (type == RelationshipType::Friend) world.tell(id, "PRESENCE_UPDATE", presence);
}

Guild& add_guild(World& world, const Value& fields) {
  const Snowflake id = given_or_new_id(fields);
  Guild& guild = world.guilds[id] = {.id = id, .record = merged(*json::parse(NEW_GUILD), fields)};
  guild.record.set("id", id);
  add_role(world, guild,
           object({{"id", id}, {"name", "@everyone"}, {"position", 0}, {"permissions", usual_permissions()}}));
  return guild;
}

void tell_guild_changed(World& world, const Guild& guild) {
  world.tell_guild(guild, "GUILD_UPDATE", guild_record(guild));
}

void remove_guild(World& world, Guild& guild) {
  const Snowflake id = guild.id;
  for (const auto& [person, member] : guild.members) leave_voice_in(world, guild, person);
  world.tell_guild(guild, "GUILD_DELETE", object({{"id", id}}));
  std::erase_if(world.channels, [&](const auto& entry) { return entry.second.guild == id; });
  world.guilds.erase(id);
}

Snowflake add_role(World& world, Guild& guild, const Value& fields) {
  if (!fields.has("position"))
    for (const auto& [other, role] : guild.roles)
      if (other != guild.id) change_role(world, guild, other, object({{"position", *role["position"].integer() + 1}}));
  const Snowflake id = given_or_new_id(fields);
  Value& role = guild.roles[id] = changed_role(*json::parse(NEW_ROLE), fields);
  role.set("id", id);
  world.tell_guild(guild, "GUILD_ROLE_CREATE", with_guild(object({{"role", role}}), guild));
  return id;
}

void change_role(World& world, Guild& guild, Snowflake id, const Value& fields) {
  Value& role = guild.roles.at(id);
  role = changed_role(role, fields);
  world.tell_guild(guild, "GUILD_ROLE_UPDATE", with_guild(object({{"role", role}}), guild));
}

void add_member(World& world, Guild& guild, Snowflake person, const std::vector<Snowflake>& roles) {
  guild.members[person] = merged(*json::parse(NEW_MEMBER), object({{"roles", roles}, {"joined_at", timestamp()}}));
  world.tell(
      person, "GUILD_CREATE",
      merged(joined_guild_record(world, guild, person), object({{"voice_states", voice_state_records(world, guild)}})));
  world.tell_guild(guild, "GUILD_MEMBER_ADD", with_guild(member_record(world, guild, person), guild));
}

void change_member(World& world, Guild& guild, Snowflake person, const Value& fields) {
  Value& member = guild.members.at(person);
  member = merged(member, fields);
  world.tell_guild(guild, "GUILD_MEMBER_UPDATE", with_guild(member_record(world, guild, person), guild));
  if (fields.has("mute") || fields.has("deaf")) change_voice_flags(world, person, {});
}

void remove_member(World& world, Guild& guild, Snowflake person) {
  leave_voice_in(world, guild, person);
  if (!guild.members.erase(person)) return;
  Person& gone = world.people.at(person);
  const auto is_here = [&](const auto& entry) {
    const auto channel = world.channels.find(entry.first);
    return channel != world.channels.end() && channel->second.guild == guild.id;
  };
  for (auto& [id, channel] : world.channels)
    if (channel.guild == guild.id && is_in_thread(channel, person)) leave_thread(world, channel, person);
  std::erase_if(gone.last_read, is_here);
  std::erase_if(gone.mentions, is_here);
  gone.documents.erase("notifications " + to_string(guild.id));
  world.tell(person, "GUILD_DELETE", object({{"id", guild.id}}));
  world.tell_guild(guild, "GUILD_MEMBER_REMOVE",
                   with_guild(object({{"user", user_record(world.people.at(person))}}), guild));
}

Channel& add_channel(World& world, Guild& guild, const Value& fields) {
  const Snowflake id = given_or_new_id(fields);
  const auto type = model::ChannelType(fields["type"].integer().value_or(0));
  Value record = *json::parse(NEW_CHANNEL);
  if (!fields.has("position"))
    record.set("position",
               std::ranges::count(world.channels, guild.id, [](auto& entry) { return entry.second.guild; }));
  if (is_voice(type))
    record = merged(record, object({{"bitrate", 64'000}, {"user_limit", 0}, {"rtc_region", nullptr}}));
  if (is_forum(type)) record.set("available_tags", json::list());
  if (is_thread(type))
    record.set("thread_metadata", object({{"archived", false},
                                          {"locked", false},
                                          {"create_timestamp", timestamp()},
                                          {"auto_archive_duration", 4320},
                                          {"archive_timestamp", timestamp()}}));
  record = merged(changed_channel(record, fields), object({{"id", id}, {"guild_id", guild.id}}));
  Channel& channel = world.channels[id] = {.id = id, .record = std::move(record), .guild = guild.id};
  if (is_thread(type) && fields.has("owner_id")) keep_thread_member(channel, id_of(fields["owner_id"]));
  tell_of_channel(world, channel, "CREATE");
  return channel;
}

// Channels with the same permission overwrites as their category get its new ones, too.
void change_channel(World& world, Channel& channel, const Value& fields) {
  const Value before = std::exchange(channel.record, changed_channel(channel.record, fields));
  tell_of_channel(world, channel, "UPDATE");
  const Value& entries = channel.record["permission_overwrites"];
  if (model::ChannelType(before["type"].integer().value_or(0)) != model::ChannelType::Category ||
      entries == before["permission_overwrites"])
    return;
  for (auto& [id, other] : world.channels)
    if (id_of(other.record["parent_id"]) == channel.id &&
        std::ranges::is_permutation(other.record["permission_overwrites"].items(),
                                    before["permission_overwrites"].items()))
      change_channel(world, other, object({{"permission_overwrites", entries}}));
}

// Removes what names the channel: settings of its guild, invites, webhooks and events that were to take place there.
void forget_channel(World& world, Guild& guild, Snowflake channel) {
  for (const char* list : {"invites", "webhooks"})
    std::erase_if(guild.collections[list], [&](const Value& record) { return id_of(record["channel_id"]) == channel; });
  std::erase_if(guild.collections["guild_scheduled_events"], [&](const Value& event) {
    if (id_of(event["channel_id"]) != channel) return false;
    world.tell_guild(guild, "GUILD_SCHEDULED_EVENT_DELETE", event);
    return true;
  });
  bool is_changed = false;
  for (const char* setting : {"system_channel_id", "afk_channel_id", "widget_channel_id", "rules_channel_id",
                              "public_updates_channel_id", "safety_alerts_channel_id"}) {
    if (id_of(guild.record[setting]) != channel) continue;
    guild.record.set(setting, nullptr);
    is_changed = true;
  }
  if (is_changed) tell_guild_changed(world, guild);
}

// A category's channels stay, without a category. A channel's threads go with it.
void remove_channel(World& world, Channel& channel) {
  const Snowflake id = channel.id;
  for (const Snowflake person : people_in_voice(world, id)) leave_voice(world, person);
  const auto is_child = [&](const auto& entry) { return id_of(entry.second.record["parent_id"]) == id; };
  std::erase_if(world.channels,
                [&](auto& entry) { return is_child(entry) && entry.second.record.has("thread_metadata"); });
  for (auto& entry : world.channels)
    if (is_child(entry)) change_channel(world, entry.second, object({{"parent_id", nullptr}}));
  if (channel.guild) forget_channel(world, world.guilds.at(*channel.guild), id);
  tell_of_channel(world, channel, "DELETE");
  world.channels.erase(id);
}

void close_conversation(World& world, Channel& channel, Snowflake person) {
  const Value record = conversation_record(world, channel, person);
  channel.documents["closed"].set(to_string(person), true);
  world.tell(person, "CHANNEL_DELETE", record);
}

void open_conversation(World& world, Channel& channel, Snowflake person) {
  channel.documents["closed"].remove(to_string(person));
  world.tell(person, "CHANNEL_CREATE", conversation_record(world, channel, person));
}

// If the owner leaves, the next person owns the group.
void leave_group(World& world, Channel& group, Snowflake person) {
  Person& leaver = world.people.at(person);
  leaver.last_read.erase(group.id);
  leaver.mentions.erase(group.id);
  std::erase(group.people, person);
  world.tell(person, "CHANNEL_DELETE", conversation_record(world, group, person));
  for (const Snowflake other : group.people)
    world.tell(other, "CHANNEL_RECIPIENT_REMOVE", object({{"channel_id", group.id}, {"user", user_record(leaver)}}));
  if (id_of(group.record["owner_id"]) == person && !group.people.empty())
    change_channel(world, group, object({{"owner_id", group.people.front()}}));
}

void join_thread(World& world, Channel& thread, Snowflake person) {
  if (!thread.record.has("thread_metadata") || is_in_thread(thread, person)) return;
  keep_thread_member(thread, person);
  const Value member = thread.documents["members"][to_string(person)];
  tell_thread_members(world, thread,
                      object({{"added_members", json::list({member})}, {"removed_member_ids", json::list()}}));
}

void leave_thread(World& world, Channel& thread, Snowflake person) {
  if (!is_in_thread(thread, person)) return;
  thread.documents["members"].remove(to_string(person));
  tell_thread_members(world, thread,
                      object({{"added_members", json::list()}, {"removed_member_ids", json::list({person})}}));
}

Value keep_message(World& world, Channel& channel, Person& author, const Value& fields) {
  // Every message opens an archived thread again, except the first one, which has the thread's id.
  if (const Value& thread = channel.record["thread_metadata"];
      thread["archived"].boolean() && id_of(fields["id"]) != channel.id)
    change_channel(world, channel, object({{"thread_metadata", object({{"archived", false}})}}));
  const Snowflake id = new_id();
  Value message =
      merged(*json::parse(NEW_MESSAGE), object({{"id", id},
                                                {"channel_id", channel.id},
                                                {"author", user_record(author)},
                                                {"timestamp", timestamp()},
                                                {"mentions", mentions_in(world, fields["content"].text())}}));
  message = merged(std::move(message), calls_in(world, channel, author.id, fields["content"].text()));
  if (channel.guild) message.set("guild_id", *channel.guild);
  if (fields.has("type")) message.set("type", fields["type"]);
  channel.record.set("last_message_id", id);
  if (fields["type"].integer() != model::message_type::POLL_RESULT) {
    author.last_read[channel.id] = id;
    author.mentions.erase(channel.id);
  }
  join_thread(world, channel, author.id);
  for (auto& [other, person] : world.people) {
    if (!counts_for(world, message, channel, person)) continue;
    ++person.mentions[channel.id];
    channel.documents["mentioned"].set(to_string(id) + to_string(other), true);
    join_thread(world, channel, other);
  }
  for (const Snowflake person : channel.people) {
    if (!is_closed_for(channel, person)) continue;
    if (person != author.id && are_strangers(world, author, person))
      channel.documents["requests"].set(to_string(person), request_fields(fields["content"].text()));
    open_conversation(world, channel, person);
  }
  Value& kept = channel.messages.emplace_back(merged(std::move(message), fields));
  // The message from which a thread was started has the thread's id, and doesn't count.
  if (channel.record.has("thread_metadata"))
    channel.record.set("message_count",
                       channel.messages.size() - (id_of(channel.messages.front()["id"]) == channel.id));
  return kept;
}

Value post_message(World& world, Channel& channel, Person& author, const Value& fields) {
  const Value message = keep_message(world, channel, author, fields);
  world.tell_channel(channel, "MESSAGE_CREATE", message);
  return message;
}

Value remove_messages(World& world, Channel& channel, const std::function<bool(const Value&)>& which) {
  Value ids = json::list();
  std::erase_if(channel.messages, [&](const Value& message) {
    if (!which(message)) return false;
    ids.push(message["id"]);
    for (auto& [id, person] : world.people) {
      const auto unread = person.mentions.find(channel.id);
      const auto read = person.last_read.find(channel.id);
      const bool is_read = read != person.last_read.end() && id_of(message["id"]) <= read->second;
      if (unread == person.mentions.end() || !unread->second || is_read) continue;
      if (!channel.documents["mentioned"].has(std::string(message["id"].text()) + to_string(id))) continue;
      if (permissions_in(world, channel, id).has(VIEW_CHANNEL))
        --unread->second;
      else  // they aren't told of the deletion, and go on counting
        channel.documents["deleted unseen"].set(to_string(id), true);
    }
    return true;
  });
  return ids;
}

}
