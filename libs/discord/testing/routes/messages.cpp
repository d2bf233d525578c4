#include <algorithm>

#include "base/text/encodings.h"
#include "discord/model/channel.h"
#include "discord/model/flags.h"
#include "discord/model/message_type.h"
#include "discord/testing/automod.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/message_parts.h"
#include "discord/testing/reactions.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"
#include "discord/testing/votes.h"

namespace discord::testing {
namespace {

std::vector<json::Value>::iterator find_message(Channel& channel, Snowflake id) {
  const json::Value wanted = id;
  return std::ranges::find_if(channel.messages, [&](const json::Value& message) { return message["id"] == wanted; });
}

uint8_t type_of(const json::Value& message) {
  return uint8_t(message["type"].integer().value_or(0));
}

std::vector<json::Value>::iterator message_in_path(const Call& call, Channel& channel) {
  const auto message = find_message(channel, call.id(1));
  if (message == channel.messages.end()) refuse(404, "Unknown Message", 10008);
  return message;
}

// In World::state: who has reacted, by message and emoji.
struct Reactors {
  std::map<std::pair<Snowflake, std::string>, std::vector<Snowflake>> people;
};

std::vector<Snowflake>& reactors(World& world, Snowflake message, const json::Value& emoji) {
  return world.state<Reactors>().people[{message, to_text(emoji)}];
}

// Each reaction also says whether it is the reader's own.
json::Value reactions_as_i_see_them(const Call& call, const json::Value& message) {
  json::Value reactions = json::list();
  for (json::Value reaction : message["reactions"].items()) {
    reaction.set("me",
                 std::ranges::count(reactors(call.world, id_of(message["id"]), reaction["emoji"]), call.me->id) > 0);
    reactions.push(std::move(reaction));
  }
  return reactions;
}

// Each answer's count also says whether the reader chose it.
json::Value poll_as_i_see_it(const Call& call, const json::Value& message) {
  auto& voters = call.world.state<Votes>().voters[id_of(message["id"])];
  json::Value counts = json::list();
  for (json::Value count : message["poll"]["results"]["answer_counts"].items()) {
    count.set("me_voted", voters[id_of(count["id"]).value].contains(call.me->id));
    counts.push(std::move(count));
  }
  const json::Value results = merged(message["poll"]["results"], json::object({{"answer_counts", std::move(counts)}}));
  return merged(message["poll"], json::object({{"results", results}}));
}

json::Value as_i_see_it(const Call& call, const json::Value& message) {
  json::Value mine = message;
  if (!message["reactions"].items().empty()) mine.set("reactions", reactions_as_i_see_them(call, message));
  if (message["poll"].has("results")) mine.set("poll", poll_as_i_see_it(call, message));
  return mine;
}

// The newest first.
Answer history(Call& call) {
  Channel& channel = call.channel();
  if (channel.guild && !permissions_in(call.world, channel, call.me->id).has(model::READ_MESSAGE_HISTORY))
    return ok(json::list());
  const std::vector<json::Value>& all = channel.messages;
  const auto place_of = [&](uint64_t id) {
    return size_t(std::ranges::count_if(all, [&](const json::Value& one) { return id_of(one["id"]).value < id; }));
  };
  const size_t limit = call.limit(50);
  size_t first = all.size() - std::min(all.size(), limit), end = all.size();
  if (const auto before = model::id_from(call.query("before"))) {
    end = place_of(before->value);
    first = end - std::min(end, limit);
  } else if (const auto after = model::id_from(call.query("after"))) {
    first = place_of(after->value + 1);
  } else if (const auto around = model::id_from(call.query("around"))) {
    first = place_of(around->value) - std::min(place_of(around->value), limit / 2);
  }
  json::Value page = json::list();
  for (size_t i = std::min(end, first + limit); i > first; --i) {
    json::Value message = as_i_see_it(call, all[i - 1]);
    message.remove("nonce");
    page.push(std::move(message));
  }
  return ok(page);
}

// None: the message is no forward.
std::optional<json::Value> forwarded_copies(Call& call) {
  constexpr int FORWARD = 1;
  const json::Value& reference = call.body["message_reference"];
  if (reference["type"].integer() != FORWARD) return {};
  const auto source = call.world.channels.find(id_of(reference["channel_id"]));
  if (source == call.world.channels.end()) return json::list();
  const auto message = find_message(source->second, id_of(reference["message_id"]));
  if (message == source->second.messages.end()) return json::list();
  return json::list({json::object({{"message", *message}})});
}

// The "sticker_items" of a message, for the stickers that it was sent with.
json::Value sticker_items(const World& world, const json::Value& ids) {
  json::Value items = json::list();
  for (const json::Value& id : ids.items()) {
    const json::Value* found = nullptr;
    for (const auto& [guild, record] : world.guilds)
      if (const auto stickers = record.collections.find("stickers"); stickers != record.collections.end())
        for (const json::Value& sticker : stickers->second)
          if (sticker["id"] == id) found = &sticker;
    if (!found) refuse(404, "Unknown sticker", 10060);
    items.push(only(*found, {"id", "name", "format_type"}));
  }
  return items;
}

bool is_blocked_in(const World& world, const Channel& conversation, Snowflake person) {
  return std::ranges::any_of(conversation.people, [&](Snowflake other) {
    return relationship(world.people.at(other), person) == RelationshipType::Blocked;
  });
}

// Moderators need no pause. Messages that have been deleted since count, too.
void keep_slow_mode(Call& call, Channel& channel) {
  constexpr int TOO_SOON = 20016;
  const int64_t pause = channel.record["rate_limit_per_user"].integer().value_or(0) * 1000;
  const auto mine = permissions_in(call.world, channel, call.me->id);
  if (!pause || mine.has_any({model::MANAGE_MESSAGES, model::MANAGE_CHANNELS})) return;
  json::Value& last = channel.documents["last sent"];
  const Snowflake now = new_id();
  const int64_t rest = created_ms(id_of(last[to_string(call.me->id)])) + pause - created_ms(now);
  if (rest > 0)
    throw ok(json::object({{"message", "This action cannot be performed due to slowmode rate limit"},
                           {"code", TOO_SOON},
                           {"retry_after", double(rest) / 1000}}),
             429);
  last.set(to_string(call.me->id), now);
}

Answer send_message(Call& call) {
  constexpr int REPLY = 19;
  const bool is_thread = call.channel().record.has("thread_metadata");
  Channel& channel = call.channel(is_thread ? model::SEND_MESSAGES_IN_THREADS : model::SEND_MESSAGES);
  const json::Value& nonce = call.body["nonce"];
  if (call.body["enforce_nonce"].boolean())
    for (const json::Value& earlier : channel.messages)
      if (earlier["nonce"] == nonce && earlier["author"]["id"] == json::Value(call.me->id)) return ok(earlier);
  if (channel.record["type"].integer() == int(model::ChannelType::Dm) &&
      is_blocked_in(call.world, channel, call.me->id))
    return error(403, "Cannot send messages to this user", 50007);
  const json::Value& attached = call.body["attachments"];
  const auto forwarded = forwarded_copies(call);
  const json::Value stickers = sticker_items(call.world, call.body["sticker_ids"]);
  const bool has_parts = !attached.items().empty() || !stickers.items().empty() || forwarded || call.body.has("poll");
  if (call.body["content"].text().empty() && !has_parts) return error(400, "Cannot send an empty message", 50006);
  apply_automod(call, channel);

  json::Value fields = only(call.body, {"content", "embeds", "tts", "flags", "nonce", "message_reference"});
  fields.set("attachments", attachment_records(call.world, attached));
  if (!stickers.items().empty()) fields.set("sticker_items", stickers);
  if (call.body.has("poll")) {
    call.channel(model::SEND_POLLS);
    fields.set("poll", poll_record(call.body["poll"]));
  }
  if (forwarded) fields.set("message_snapshots", *forwarded);
  if (call.body.has("message_reference") && !forwarded) {
    const auto replied_to = find_message(channel, id_of(call.body["message_reference"]["message_id"]));
    const bool is_there = replied_to != channel.messages.end();
    if (!is_there && call.body["message_reference"]["fail_if_not_exists"] != json::Value(false))
      refuse_field("message_reference", "Unknown message");
    if (is_there) {
      if (!model::message_type::is_written_by_people(type_of(*replied_to)))
        refuse_field("message_reference", "Cannot reply to a system message");
      fields.set("type", REPLY);
      fields.set("referenced_message", *replied_to);
    } else {
      fields.remove("message_reference");
    }
  }
  keep_slow_mode(call, channel);
  const json::Value message = keep_message(call.world, channel, *call.me, fields);

  Answer answer = ok(message);
  const auto tell = [&world = call.world, channel = call.id(0), message] {
    if (world.channels.contains(channel)) world.tell_channel(world.channels.at(channel), "MESSAGE_CREATE", message);
  };
  // Clients must cope with either order.
  if (channel.messages.size() % 2)
    tell();
  else
    answer.afterwards = tell;
  return answer;
}

Answer edit_message(Call& call) {
  Channel& channel = call.open_channel();
  const auto message = message_in_path(call, channel);
  const bool only_flags = !call.body.has("content");
  const bool may_moderate = permissions_in(call.world, channel, call.me->id).has(model::MANAGE_MESSAGES);
  if ((*message)["author"]["id"] != json::Value(call.me->id) && !(only_flags && may_moderate))
    return error(403, "Cannot edit a message authored by another user", 50005);
  if (only_flags) {
    message->set("flags", call.body["flags"]);
    if (call.body["flags"].integer().value_or(0) & model::message_flag::EMBEDS_HIDDEN)
      message->set("embeds", json::list());
  } else {
    message->set("content", call.body["content"]);
    message->set("edited_timestamp", timestamp());
  }
  call.world.tell_channel(channel, "MESSAGE_UPDATE", *message);
  return ok(*message);
}

Answer delete_message(Call& call) {
  Channel& channel = call.channel();
  const auto message = message_in_path(call, channel);
  require(id_of((*message)["author"]["id"]) == call.me->id ||
          (channel.guild && permissions_in(call.world, channel, call.me->id).has(model::MANAGE_MESSAGES)));
  if (!model::message_type::can_be_deleted(type_of(*message)))
    return error(403, "Cannot execute action on a system message", 50021);
  remove_messages(call.world, channel, [&](const json::Value& other) { return id_of(other["id"]) == call.id(1); });
  json::Value gone = json::object({{"id", call.id(1)}, {"channel_id", call.id(0)}});
  if (channel.guild) gone.set("guild_id", *channel.guild);
  call.world.tell_channel(channel, "MESSAGE_DELETE", gone);
  return done();
}

Answer type(Call& call) {
  Channel& channel = call.channel();
  json::Value typing =
      json::object({{"channel_id", call.id(0)}, {"user_id", call.me->id}, {"timestamp", std::time(nullptr)}});
  if (channel.guild) typing.set("guild_id", *channel.guild);
  for (const auto& [id, person] : call.world.people)
    if (id != call.me->id && permissions_in(call.world, channel, id).has(model::VIEW_CHANNEL))
      call.world.tell(id, "TYPING_START", typing);
  return done();
}

// "name:id" or the emoji itself
json::Value emoji_record(std::string_view segment) {
  const std::string emoji = text::percent_decode(segment);
  const size_t colon = emoji.find(':');
  if (colon == emoji.npos) return json::object({{"id", nullptr}, {"name", emoji}});
  return json::object({{"id", emoji.substr(colon + 1)}, {"name", emoji.substr(0, colon)}});
}

std::vector<Snowflake>& reactors_in_path(Call& call) {
  return reactors(call.world, call.id(1), emoji_record(call.parts[2]));
}

Answer list_reactors(Call& call) {
  message_in_path(call, call.channel());
  json::Value users = json::list();
  for (const Snowflake id : reactors_in_path(call)) users.push(user_record(call.world.people.at(id)));
  return ok(users);
}

// False: nothing has changed.
bool set_reaction(World& world, json::Value& message, const json::Value& emoji, Snowflake person, bool add) {
  auto& people = reactors(world, id_of(message["id"]), emoji);
  if (add == (std::ranges::count(people, person) > 0)) return false;
  json::Value reactions = json::list();
  bool found = false;
  for (json::Value reaction : message["reactions"].items()) {
    if (reaction["emoji"] == emoji) {
      found = true;
      const uint64_t count = reaction["count"].integer().value_or(0) + (add ? 1 : -1);
      if (count == 0) continue;
      reaction.set("count", count);
    }
    reactions.push(std::move(reaction));
  }
  if (!found && add) reactions.push(json::object({{"emoji", emoji}, {"count", 1}, {"me", false}}));
  message.set("reactions", std::move(reactions));
  std::erase(people, person);
  if (add) people.push_back(person);
  return true;
}

Answer react(Call& call) {
  Channel& channel = call.open_channel();
  const auto message = message_in_path(call, channel);
  const bool add = call.request.method == "PUT";
  const json::Value emoji = emoji_record(call.parts[2]);
  if (!set_reaction(call.world, *message, emoji, call.me->id, add)) return done();
  json::Value change = json::object(
      {{"channel_id", call.id(0)}, {"message_id", call.id(1)}, {"user_id", call.me->id}, {"emoji", emoji}});
  if (channel.guild) change.set("guild_id", *channel.guild);
  call.world.tell_channel(channel, add ? "MESSAGE_REACTION_ADD" : "MESSAGE_REACTION_REMOVE", change);
  return done();
}

// Removes all reactions to a message, or those with one emoji.
Answer clear_reactions(Call& call) {
  Channel& channel = call.channel(model::MANAGE_MESSAGES);
  const auto message = message_in_path(call, channel);
  const json::Value emoji = call.parts.size() > 2 ? emoji_record(call.parts[2]) : json::Value();
  json::Value left = json::list();
  for (const json::Value& reaction : (*message)["reactions"].items()) {
    if (emoji.is_null() || reaction["emoji"] == emoji)
      reactors(call.world, call.id(1), reaction["emoji"]).clear();
    else
      left.push(reaction);
  }
  message->set("reactions", std::move(left));
  json::Value change = json::object({{"channel_id", call.id(0)}, {"message_id", call.id(1)}});
  if (channel.guild) change.set("guild_id", *channel.guild);
  if (!emoji.is_null()) change.set("emoji", emoji);
  call.world.tell_channel(channel, emoji.is_null() ? "MESSAGE_REACTION_REMOVE_ALL" : "MESSAGE_REACTION_REMOVE_EMOJI",
                          change);
  return done();
}

Answer pin(Call& call) {
  Channel& channel = call.channel();
  const auto message = message_in_path(call, channel);
  message->set("pinned", call.request.method == "PUT");
  call.world.tell_channel(channel, "CHANNEL_PINS_UPDATE",
                          json::object({{"channel_id", call.id(0)}, {"last_pin_timestamp", timestamp()}}));
  call.world.tell_channel(channel, "MESSAGE_UPDATE", *message);
  return done();
}

Answer pins(Call& call) {
  Channel& channel = call.channel();
  json::Value items = json::list();
  for (const json::Value& message : channel.messages)
    if (message["pinned"].boolean()) items.push(json::object({{"pinned_at", timestamp()}, {"message", message}}));
  return ok(json::object({{"items", std::move(items)}, {"has_more", false}}));
}

void mark_read(Call& call, Snowflake channel, Snowflake message) {
  const auto marked = call.world.channels.find(channel);
  if (marked == call.world.channels.end()) return;
  json::Value& mentioned = marked->second.documents["mentioned"];
  const auto mention = [&](const json::Value& one) { return std::string(one["id"].text()) + to_string(call.me->id); };
  const auto is_left = [&](const json::Value& one) {
    return id_of(one["id"]) > message && mentioned.has(mention(one));
  };
  // When a user marks a channel as unread by hand, the client says how many mentions are left. If that isn't all of
  // them, deleting one of these messages later doesn't lower the count.
  const uint64_t left = std::ranges::count_if(marked->second.messages, is_left);
  const uint64_t mentions = call.body["mention_count"].integer().value_or(left);
  if (mentions != left)
    for (const json::Value& one : marked->second.messages) mentioned.remove(mention(one));
  call.me->last_read[channel] = message;
  call.me->mentions[channel] = mentions;
  call.world.tell(call.me->id, "MESSAGE_ACK",
                  json::object({{"channel_id", channel},
                                {"message_id", message},
                                {"mention_count", mentions},
                                {"manual", call.body["manual"].boolean()},
                                {"version", 1}}));
}

Answer acknowledge(Call& call) {
  mark_read(call, call.id(0), call.id(1));
  return ok(json::object({{"token", "after " + to_string(call.id(1))}}));
}

Answer acknowledge_many(Call& call) {
  for (const json::Value& state : call.body["read_states"].items())
    mark_read(call, id_of(state["channel_id"]), id_of(state["message_id"]));
  return done();
}

void furnish_messages(World& world) {
  struct Row {
    Snowflake channel;
    const char *author, *content;
  };
  constexpr Row SAID[] = {
      {GENERAL, "ana", "Welcome to the table. Take any chair."},
      {GENERAL, "dan", "The bread is out of the oven 🍞"},
      {GENERAL, "ben", "Is there any left?"},
      {GENERAL, "cleo", "Half a loaf. The recipe is in <#112>."},
      {RECIPES, "dan", "**Plain bread**\n- 500 g flour\n- 350 g water\n- 10 g salt\n- a little yeast, and a night"},
      {PANTRY, "cleo", "The spare key is behind the rice."},
  };
  for (const auto& [channel, author, content] : SAID)
    post_message(world, world.channels.at(channel), *world.person_by_name(author),
                 json::object({{"content", content}}));
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/channels/:/messages", history},
    {"POST", "/channels/:/messages", send_message},
    {"GET", "/channels/:/messages/pins", pins},
    {"PATCH", "/channels/:/messages/:", edit_message},
    {"DELETE", "/channels/:/messages/:", delete_message},
    {"GET", "/channels/:/messages/:/reactions/:", list_reactors},
    {"DELETE", "/channels/:/messages/:/reactions/:", clear_reactions},
    {"DELETE", "/channels/:/messages/:/reactions", clear_reactions},
    {"PUT", "/channels/:/messages/:/reactions/:/@me", react},
    {"DELETE", "/channels/:/messages/:/reactions/:/@me", react},
    {"POST", "/channels/:/messages/:/ack", acknowledge},
    {"PUT", "/channels/:/pins/:", pin},
    {"DELETE", "/channels/:/pins/:", pin},
    {"PUT", "/channels/:/messages/pins/:", pin},
    {"DELETE", "/channels/:/messages/pins/:", pin},
    {"POST", "/channels/:/typing", type},
    {"POST", "/read-states/ack-bulk", acknowledge_many},
};
// clang-format on

}

void react_together(World& world, Channel& channel, Snowflake id, const json::Value& emoji,
                    const std::vector<Snowflake>& people) {
  const auto message = find_message(channel, id);
  json::Value users = json::list();
  for (const Snowflake person : people)
    if (set_reaction(world, *message, emoji, person, true)) users.push(person);
  if (users.items().empty()) return;
  json::Value change =
      json::object({{"channel_id", channel.id},
                    {"message_id", id},
                    {"reactions", json::list({json::object({{"emoji", emoji}, {"users", std::move(users)}})})}});
  if (channel.guild) change.set("guild_id", *channel.guild);
  world.tell_channel(channel, "MESSAGE_REACTION_ADD_MANY", change);
}

extern const Subject MESSAGES{.routes = ROUTES, .furnish = furnish_messages};

}
