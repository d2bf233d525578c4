#include <algorithm>
#include <array>

#include <fmt/format.h>

#include "discord/testing/edits.h"
#include "discord/testing/permissions.h"
#include "discord/testing/records.h"
#include "discord/testing/voice_states.h"
#include "testing/convergence/steps.h"

namespace testing::convergence {
namespace {

using namespace discord::testing;
using discord::model::ChannelType;
using json::object, json::Value;

constexpr const char *OTHERS[] = {"cleo", "dan", "eve", "finn"}, *ALL[] = {"ana", "ben", "cleo", "dan", "eve", "finn"};

Guild& any_guild(Stage& stage, Dice& dice) {
  return stage.server.guild(dice.once_in(5) ? WORKSHOP : KITCHEN);
}

template <class Condition> std::vector<Channel*> channels_of(Stage& stage, const Guild& guild, Condition is_meant) {
  std::vector<Channel*> found;
  for (auto& [id, channel] : stage.world().channels)
    if (channel.guild == guild.id && is_meant(channel)) found.push_back(&channel);
  return found;
}

bool is_a_thread(const Channel& channel) {
  return channel.record.has("thread_metadata");
}

bool is_a_category(const Channel& channel) {
  return type_of(channel) == ChannelType::Category;
}

// Any channel except categories and threads; half the time, one that a user has open.
Channel* any_channel(Stage& stage, const Guild& guild, Dice& dice) {
  const auto open = dice.one_of(stage.actors)->open_channel();
  const auto all = channels_of(stage, guild, [](auto& one) { return !is_a_thread(one) && !is_a_category(one); });
  const auto looked_at = std::ranges::find(all, open, [](const Channel* one) { return std::optional(one->id); });
  if (looked_at != all.end() && dice.once_in(2)) return *looked_at;
  return all.empty() ? nullptr : dice.one_of(all);
}

// A channel that was hidden from a client shows with its newest message.
void tell_channels_again(World& world) {
  for (auto& [id, channel] : world.channels)
    if (channel.guild) change_channel(world, channel, object({}));
}

std::string a_channel_is_made(Stage& stage, Dice& dice) {
  Guild& guild = any_guild(stage, dice);
  const int type = dice.one_of(std::array{0, 0, 0, 2, 4, 15, 5});
  Value fields = object({{"type", type}, {"name", stage.new_text("new")}});
  const auto categories = channels_of(stage, guild, is_a_category);
  if (!categories.empty() && type != int(ChannelType::Category) && dice.once_in(2))
    fields.set("parent_id", dice.one_of(categories)->id);
  return fmt::format("a channel of type {} is made: {}", type, name_of(add_channel(stage.world(), guild, fields)));
}

std::string a_channel_is_renamed(Stage& stage, Dice& dice) {
  Channel* const channel = any_channel(stage, any_guild(stage, dice), dice);
  if (!channel) return "";
  change_channel(stage.world(), *channel, object({{"name", stage.new_text("renamed")}}));
  return "renamed: " + name_of(*channel);
}

std::string a_channel_is_moved(Stage& stage, Dice& dice) {
  const Guild& guild = any_guild(stage, dice);
  Channel* const channel = any_channel(stage, guild, dice);
  if (!channel) return "";
  Value fields = object({{"position", dice.below(9)}, {"parent_id", nullptr}});
  const auto categories = channels_of(stage, guild, is_a_category);
  if (!categories.empty() && !dice.once_in(3)) fields.set("parent_id", dice.one_of(categories)->id);
  change_channel(stage.world(), *channel, fields);
  return fmt::format("moved: {} to {}", name_of(*channel), to_text(fields));
}

std::string a_channel_is_deleted(Stage& stage, Dice& dice) {
  constexpr size_t FEWEST = 5;
  const Guild& guild = any_guild(stage, dice);
  const auto all = channels_of(stage, guild, [](auto& one) { return !is_a_thread(one); });
  Channel* const channel = dice.once_in(3) ? dice.one_of(all) : any_channel(stage, guild, dice);
  if (!channel || all.size() < FEWEST) return "";
  const std::string name = name_of(*channel);
  remove_channel(stage.world(), *channel);
  return "deleted: " + name;
}

// Begins a post if the channel is a forum.
std::string a_thread_begins(Stage& stage, Dice& dice) {
  const auto parents = channels_of(stage, any_guild(stage, dice), [](auto& one) {
    return type_of(one) == ChannelType::Text || is_forum(type_of(one));
  });
  if (parents.empty()) return "";
  const Channel& parent = *dice.one_of(parents);
  const std::string who = dice.one_of(std::array{"ana", "ben", "cleo", "dan"});
  Value fields = object({{"name", stage.new_text("thread")}, {"type", int(ChannelType::PublicThread)}});
  if (is_forum(type_of(parent))) fields.set("message", object({{"content", stage.new_text("question")}}));
  const auto made = stage.server.ask(who, "POST", fmt::format("/channels/{}/threads", parent.id.value), fields);
  return fmt::format("{} begins thread {} in {}", who, made.body["id"].text(), name_of(parent));
}

std::string someone_joins_or_leaves_a_thread(Stage& stage, Dice& dice) {
  const auto threads = channels_of(stage, any_guild(stage, dice), is_a_thread);
  if (threads.empty()) return "";
  Channel& thread = *dice.one_of(threads);
  const Snowflake who = dice.once_in(3) ? stage.server.person("cleo").id : dice.one_of(stage.actors)->id;
  if (is_archived(thread) || !stage.sees(who, thread.id)) return "";
  const bool leaves = thread_record(thread, who).has("member");
  leaves ? leave_thread(stage.world(), thread, who) : join_thread(stage.world(), thread, who);
  return fmt::format("{} {} {}", who.value, leaves ? "leaves" : "joins", name_of(thread));
}

std::string a_thread_is_archived(Stage& stage, Dice& dice) {
  const auto threads = channels_of(stage, any_guild(stage, dice), is_a_thread);
  if (threads.empty()) return "";
  Channel& thread = *dice.one_of(threads);
  const Value metadata = merged(thread.record["thread_metadata"], object({{"archived", !is_archived(thread)}}));
  change_channel(stage.world(), thread, object({{"thread_metadata", metadata}}));
  return fmt::format("{} is {}archived", name_of(thread), is_archived(thread) ? "" : "un");
}

std::string a_thread_is_deleted(Stage& stage, Dice& dice) {
  const auto threads = channels_of(stage, any_guild(stage, dice), is_a_thread);
  if (threads.empty()) return "";
  Channel& thread = *dice.one_of(threads);
  const std::string name = name_of(thread);
  remove_channel(stage.world(), thread);
  return "deleted: " + name;
}

std::string the_tags_of_a_forum_change(Stage& stage, Dice& dice) {
  const auto forums = channels_of(stage, any_guild(stage, dice), [](auto& one) { return is_forum(type_of(one)); });
  if (forums.empty()) return "";
  Channel& forum = *dice.one_of(forums);
  const auto tags = forum.record["available_tags"].items();
  Value changed = json::list();
  for (const Value& tag : tags)
    if (!dice.once_in(3)) changed.push(dice.once_in(3) ? merged(tag, object({{"name", stage.new_text("tag")}})) : tag);
  if (tags.size() < 5)
    changed.push(
        object({{"name", stage.new_text("tag")}, {"moderated", false}, {"emoji_id", nullptr}, {"emoji_name", "🥕"}}));
  change_channel(stage.world(), forum, object({{"available_tags", changed}}));
  return fmt::format("{} has {} tags", name_of(forum), changed.items().size());
}

std::string a_channel_is_hidden_or_shown(Stage& stage, Dice& dice) {
  const Guild& guild = any_guild(stage, dice);
  Channel* const channel = any_channel(stage, guild, dice);
  if (!channel) return "";
  const bool was_hidden = !channel->record["permission_overwrites"].items().empty();
  Value overwrites = json::list();
  if (!was_hidden)
    overwrites.push(object(
        {{"id", guild.id}, {"type", 0}, {"allow", "0"}, {"deny", permission_bits({discord::model::VIEW_CHANNEL})}}));
  change_channel(stage.world(), *channel, object({{"permission_overwrites", overwrites}}));
  if (was_hidden) tell_channels_again(stage.world());
  return fmt::format("{} is {} everyone", name_of(*channel), was_hidden ? "shown to" : "hidden from");
}

std::string a_role_is_given_or_taken(Stage& stage, Dice& dice) {
  Guild& kitchen = stage.server.guild(KITCHEN);
  const Snowflake ben = stage.server.person("ben").id, role = dice.one_of(std::array{MODERATORS, COOKS, GUESTS});
  if (!kitchen.members.contains(ben) || !kitchen.roles.contains(role)) return "";
  const bool had = has_role(kitchen, ben, role);
  stage.server.ask("ana", had ? "DELETE" : "PUT",
                   fmt::format("/guilds/100/members/{}/roles/{}", ben.value, role.value));
  tell_channels_again(stage.world());
  return fmt::format("ben {} the role {}", had ? "loses" : "gets", role.value);
}

std::string everyone_sees_more_or_less(Stage& stage, Dice&) {
  Guild& kitchen = stage.server.guild(KITCHEN);
  const uint64_t bits = id_of(kitchen.roles.at(KITCHEN)["permissions"]).value ^ (1ULL << discord::model::VIEW_CHANNEL);
  change_role(stage.world(), kitchen, KITCHEN, object({{"permissions", std::to_string(bits)}}));
  tell_channels_again(stage.world());
  return fmt::format("@everyone may view channels of the kitchen: {}", bits >> discord::model::VIEW_CHANNEL & 1);
}

std::string a_role_comes_or_goes(Stage& stage, Dice& dice) {
  Guild& kitchen = stage.server.guild(KITCHEN);
  if (dice.once_in(2))
    return fmt::format("new role {}",
                       add_role(stage.world(), kitchen, object({{"name", stage.new_text("role")}})).value);
  std::vector<Snowflake> roles;
  for (const auto& [id, role] : kitchen.roles)
    if (id != KITCHEN) roles.push_back(id);
  if (roles.size() < 2) return "";
  const Snowflake role = dice.one_of(roles);
  stage.server.ask("ana", "DELETE", fmt::format("/guilds/100/roles/{}", role.value));
  tell_channels_again(stage.world());
  return fmt::format("the role {} is deleted", role.value);
}

std::string ben_is_kicked_or_comes_back(Stage& stage, Dice&) {
  constexpr double LONGER_THAN_A_SECOND = 1.1;  // joined_at is in whole seconds
  Guild& kitchen = stage.server.guild(KITCHEN);
  const Snowflake ben = stage.server.person("ben").id;
  if (kitchen.members.contains(ben)) {
    remove_member(stage.world(), kitchen, ben);
    for (const auto& actor : stage.actors) actor->was_kicked |= actor->id == ben || actor->other_id == ben;
    return "ben is kicked";
  }
  stage.pass(LONGER_THAN_A_SECOND);
  add_member(stage.world(), kitchen, ben);
  stage.pass(LONGER_THAN_A_SECOND);
  return "ben comes back";
}

std::string an_event_is_planned_or_cancelled(Stage& stage, Dice& dice) {
  const auto& events = stage.server.guild(KITCHEN).collections["guild_scheduled_events"];
  const std::string path = "/guilds/100/scheduled-events";
  const size_t lot = dice.below(3);
  if (lot == 0 || events.empty()) {
    const Value event = object({{"name", stage.new_text("event")},
                                {"privacy_level", 2},
                                {"entity_type", 3},
                                {"entity_metadata", object({{"location", "The square"}})},
                                {"scheduled_start_time", timestamp(90'000)},
                                {"scheduled_end_time", timestamp(99'000)}});
    return fmt::format("ana plans {}", stage.server.ask("ana", "POST", path, event).body["name"].text());
  }
  const std::string id(dice.one_of(events)["id"].text());
  if (lot == 1) {
    stage.server.ask("ana", "PATCH", path + "/" + id, object({{"name", stage.new_text("event")}}));
    return "ana renames the event " + id;
  }
  stage.server.ask("ana", "DELETE", path + "/" + id);
  return "ana cancels the event " + id;
}

std::string a_sound_comes_or_goes(Stage& stage, Dice& dice) {
  const auto& sounds = stage.server.guild(KITCHEN).collections["soundboard_sounds"];
  const std::string path = "/guilds/100/soundboard-sounds";
  if (sounds.empty() || dice.once_in(2)) {
    const Value sound = object({{"name", stage.new_text("sound")}, {"sound", "data:audio/ogg;base64,T2dnUw=="}});
    return fmt::format("ana adds {}", stage.server.ask("ana", "POST", path, sound).body["name"].text());
  }
  const std::string id(dice.one_of(sounds)["sound_id"].text());
  const bool goes = dice.once_in(2);
  stage.server.ask("ana", goes ? "DELETE" : "PATCH", path + "/" + id, object({{"name", stage.new_text("sound")}}));
  return fmt::format("ana {} the sound {}", goes ? "deletes" : "renames", id);
}

std::string the_kitchen_has_an_outage(Stage& stage, Dice&) {
  World& world = stage.world();
  const Guild& kitchen = stage.server.guild(KITCHEN);
  for (const char* told : {"GUILD_DELETE", "GUILD_CREATE"})
    world.tell_guild(kitchen, told, object({{"id", KITCHEN}, {"unavailable", true}}));
  stage.server.settle();
  for (const auto& [id, member] : kitchen.members)
    world.tell(id, "GUILD_CREATE",
               merged(joined_guild_record(world, kitchen, id),
                      object({{"voice_states", voice_state_records(world, kitchen)}})));
  return "the kitchen has an outage and comes back";
}

std::string the_kitchen_changes(Stage& stage, Dice& dice) {
  Guild& kitchen = stage.server.guild(KITCHEN);
  if (dice.once_in(2)) {
    stage.server.ask("ana", "POST", "/guilds/100/emojis",
                     object({{"name", "emoji"}, {"image", "data:image/png;base64,iVBORw0KGgo="}}));
    return "the kitchen has a new emoji";
  }
  kitchen.record.set("name", stage.new_text("Kitchen"));
  tell_guild_changed(stage.world(), kitchen);
  return "the kitchen is renamed";
}

std::string someone_has_a_new_name(Stage& stage, Dice& dice) {
  World& world = stage.world();
  Person& person = stage.server.person(dice.one_of(ALL));
  Guild& kitchen = stage.server.guild(KITCHEN);
  if (dice.once_in(2) && kitchen.members.contains(person.id)) {
    change_member(world, kitchen, person.id, object({{"nick", stage.new_text("Nick")}}));
    return "new nickname for " + person.name;
  }
  change_user(world, person, object({{"global_name", stage.new_text("Name")}}));
  world.tell_all("PRESENCE_UPDATE", merged(presence_record(person), object({{"user", user_record(person)}})),
                 person.id);
  return person.name + " has a new display name";
}

std::string someone_writes_directly(Stage& stage, Dice& dice) {
  const std::string who = dice.one_of(OTHERS);
  const Actor& actor = *dice.one_of(stage.actors);
  const auto made =
      stage.server.ask(who, "POST", "/users/@me/channels", object({{"recipients", json::list({actor.id})}}));
  Channel& conversation = stage.server.channel(id_of(made.body["id"]));
  post_message(stage.world(), conversation, stage.server.person(who), object({{"content", stage.new_text("hello")}}));
  return fmt::format("{} writes to {} directly ({})", who, actor.name, conversation.id.value);
}

std::string a_group_changes(Stage& stage, Dice& dice) {
  const Person& person = stage.server.person(dice.one_of(OTHERS));
  std::vector<Channel*> groups;
  for (auto& [id, channel] : stage.world().channels)
    if (type_of(channel) == ChannelType::GroupDm) groups.push_back(&channel);
  if (groups.empty() || dice.once_in(4)) {
    const auto made =
        stage.server.ask(person.name, "POST", "/users/@me/channels",
                         object({{"recipients", json::list({stage.actors[0]->id, stage.actors[1]->id})}}));
    return fmt::format("{} makes the group {}", person.name, made.body["id"].text());
  }
  Channel& group = *dice.one_of(groups);
  if (std::ranges::count(group.people, person.id)) {
    if (group.people.size() < 3) return "";
    leave_group(stage.world(), group, person.id);
    return fmt::format("{} leaves the group {}", person.name, group.id.value);
  }
  stage.server.ask(stage.world().people.at(group.people[0]).name, "PUT",
                   fmt::format("/channels/{}/recipients/{}", group.id.value, person.id.value));
  return fmt::format("{} comes into the group {}", person.name, group.id.value);
}

std::string a_friendship_changes(Stage& stage, Dice& dice) {
  const std::string who = dice.one_of(OTHERS);
  const Actor& actor = *dice.one_of(stage.actors);
  const bool ends = dice.once_in(3);
  stage.server.ask(who, ends ? "DELETE" : "PUT", "/users/@me/relationships/" + to_string(actor.id), object({}));
  return fmt::format("{} {} a friendship with {}", who, ends ? "ends" : "wants", actor.name);
}

std::string someone_joins_or_leaves_voice(Stage& stage, Dice& dice) {
  constexpr const char* WITH_A_PHONE[] = {"cleo", "dan", "eve", "ana", "ben"};
  const Person& person = stage.server.person(dice.one_of(WITH_A_PHONE));
  if (voice_state_of(stage.world(), person.id)) {
    leave_voice(stage.world(), person.id);
    return person.name + " leaves voice";
  }
  const auto rooms = channels_of(stage, stage.server.guild(KITCHEN), [&](const Channel& one) {
    return type_of(one) == ChannelType::Voice && stage.sees(person.id, one.id);
  });
  if (rooms.empty()) return "";
  const Channel& room = *dice.one_of(rooms);
  join_voice(stage.world(), room, person.id, "a session");
  return fmt::format("{} joins {}", person.name, name_of(room));
}

std::string someone_comes_online_or_goes(Stage& stage, Dice& dice) {
  Person& person = stage.server.person(dice.one_of(OTHERS));
  const std::string status = dice.one_of(std::array{"online", "idle", "dnd", ""});
  person.presence = status.empty() ? Value() : object({{"status", status}, {"activities", json::list()}});
  stage.world().tell_all("PRESENCE_UPDATE", presence_record(person), person.id);
  return fmt::format("{} is {}", person.name, status.empty() ? "offline" : status);
}

constexpr Happening HAPPENINGS[] = {
    {17, a_channel_is_made},
    {8, a_channel_is_renamed},
    {8, a_channel_is_moved},
    {12, a_channel_is_deleted},
    {17, a_thread_begins},
    {8, a_thread_is_archived},
    {10, someone_joins_or_leaves_a_thread},
    {4, the_tags_of_a_forum_change},
    {4, an_event_is_planned_or_cancelled},
    {3, a_thread_is_deleted},
    {17, a_channel_is_hidden_or_shown},
    {10, a_role_is_given_or_taken},
    {2, everyone_sees_more_or_less},
    {8, a_role_comes_or_goes},
    {4, ben_is_kicked_or_comes_back},
    {5, the_kitchen_has_an_outage},
    {10, the_kitchen_changes},
    {10, someone_has_a_new_name},
    {15, someone_writes_directly},
    {5, a_group_changes},
    {15, a_friendship_changes},
    {5, someone_joins_or_leaves_voice},
    {5, someone_comes_online_or_goes},
    {4, a_sound_comes_or_goes},
};

}

std::span<const Happening> happenings_in_servers() {
  return HAPPENINGS;
}

}
