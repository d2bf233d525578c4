// Threads, and the posts of forums, which are threads too.
#include <algorithm>

#include "base/text/characters.h"
#include "discord/model/channel.h"
#include "discord/model/flags.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/message_parts.h"
#include "discord/testing/posts.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::Value;
using model::ChannelType;
using enum model::Permission;

Channel& add_thread(World& world, const Channel& parent, const Person& owner, const Value& fields) {
  const Value usual = object({{"type", int(ChannelType::PublicThread)},
                              {"parent_id", parent.id},
                              {"owner_id", owner.id},
                              {"message_count", 0}});
  return add_channel(world, world.guilds.at(*parent.guild), merged(usual, fields));
}

void check_tags(const Call& call, const Channel& forum) {
  const auto applied = call.body["applied_tags"].items();
  if (applied.size() > 5) refuse_field("applied_tags", "Must be 5 or fewer in length.");
  if (applied.empty() && forum.record["flags"].integer().value_or(0) & model::channel_flag::POST_NEEDS_TAG)
    refuse(400, "A tag is required to create a forum post in this channel", 40067);
  for (const Value& tag : forum.record["available_tags"].items())
    if (tag["moderated"].boolean() && std::ranges::count(applied, tag["id"])) call.channel(MANAGE_THREADS);
}

Channel& create_post(const Call& call) {
  const Channel& forum = call.channel(SEND_MESSAGES);
  check_tags(call, forum);
  const Value& message = call.body["message"];
  if (message["content"].text().empty() && message["attachments"].items().empty())
    refuse(400, "Cannot send an empty message", 50006);
  return add_post(call.world, forum, *call.me, only(call.body, {"name", "applied_tags"}),
                  object({{"content", message["content"].text()},
                          {"attachments", attachment_records(call.world, message["attachments"])}}));
}

Channel& create_thread(const Call& call) {
  const bool is_private = call.body["type"].integer() == int(ChannelType::PrivateThread);
  const Channel& parent = call.channel(is_private ? CREATE_PRIVATE_THREADS : CREATE_PUBLIC_THREADS);
  const Value metadata = object({{"thread_metadata", only(call.body, {"auto_archive_duration"})}});
  return add_thread(call.world, parent, *call.me, merged(only(call.body, {"name", "type"}), metadata));
}

Answer create(Call& call) {
  const Channel& parent = call.channel();
  if (!parent.guild) refuse(400, "Cannot execute action on this channel type", 50024);
  require_text(call.body, "name", 1, 100);
  const bool is_post = is_forum(ChannelType(parent.record["type"].integer().value_or(0)));
  const Channel& thread = is_post ? create_post(call) : create_thread(call);
  const Value member =
      object({{"id", thread.id}, {"user_id", call.me->id}, {"join_timestamp", timestamp()}, {"flags", 1}});
  return ok(merged(thread.record, object({{"member", member}})), 201);
}

bool has_tags(const Call& call, const Value& thread) {
  const std::string wanted = call.query("tag");
  if (wanted.empty()) return true;
  const auto is_wanted = [&](const Value& tag) { return wanted.contains(tag.text()); };
  const auto found = std::ranges::count_if(thread["applied_tags"].items(), is_wanted);
  return call.query("tag_setting") == "match_all" ? found == std::ranges::count(wanted, ',') + 1 : found > 0;
}

std::vector<const Channel*> matching_threads(const Call& call) {
  const Snowflake parent = call.channel().id;
  const std::string archived = call.query("archived"), name = text::lower(call.query("name"));
  std::vector<const Channel*> threads;
  for (const auto& [id, channel] : call.world.channels) {
    const Value& record = channel.record;
    if (!record.has("thread_metadata") || id_of(record["parent_id"]) != parent) continue;
    if (!archived.empty() && record["thread_metadata"]["archived"].boolean() != (archived == "true")) continue;
    if (text::lower(record["name"].text()).contains(name) && has_tags(call, record)) threads.push_back(&channel);
  }
  const bool by_creation = call.query("sort_by") == "creation_time";
  std::ranges::sort(threads, std::greater(), [&](const Channel* thread) {
    return by_creation ? thread->id : std::max(thread->id, id_of(thread->record["last_message_id"]));
  });
  return threads;
}

Answer search(Call& call) {
  const std::vector<const Channel*> all = matching_threads(call);
  const size_t offset = model::id_from(call.query("offset")).value_or(Snowflake{}).value;
  const size_t end = std::min(all.size(), offset + call.limit(25));
  Value threads = json::list(), first_messages = json::list();
  const bool may_read = permissions_in(call.world, call.channel(), call.me->id).has(model::READ_MESSAGE_HISTORY);
  for (size_t i = offset; i < end; ++i) {
    const auto& messages = all[i]->messages;
    const bool has_first = !messages.empty() && id_of(messages[0]["id"]) == all[i]->id;
    threads.push(merged(all[i]->record, object({{"message_count", messages.size() - has_first}})));
    if (has_first && may_read) first_messages.push(messages[0]);
  }
  return ok(object({{"threads", std::move(threads)},
                    {"members", json::list()},
                    {"first_messages", std::move(first_messages)},
                    {"has_more", end < all.size()},
                    {"total_results", all.size()}}));
}

void furnish_posts(World& world) {
  struct Row {
    int hours_old;
    const char *author, *name, *content;
    enum { Open, Pinned, Archived } state = Open;
    size_t tags = 0;  // how many of the forum's first tags
    const char *picture = nullptr, *reply = nullptr;
  };
  constexpr Row POSTS[] = {
      {900, "ana", "Before you ask", "One question a post, and say what you have tried.", Row::Pinned},
      {200, "eve", "Which knife to buy first?", "I have room for exactly one.", Row::Archived, 0, "knives.png"},
      {30, "ben", "My sourdough stays flat", "It rises in the bowl, then spreads out on the tray.", Row::Open, 2,
       "loaf.png", "Give it a colder night and a hotter oven."},
      {2, "dan", "Butter or oil in a carrot cake? 🥕", "One tastes better, the other keeps longer.", Row::Open, 1,
       "cake.png"},
  };
  const Channel& forum = world.channels.at(QUESTIONS);
  for (const Row& row : POSTS) {
    Value tags = json::list(), files = json::list();
    for (const Value& tag : forum.record["available_tags"].items().first(row.tags)) tags.push(tag["id"]);
    if (row.picture) files.push(object({{"filename", row.picture}, {"uploaded_filename", row.picture}}));
    const Snowflake age = model::snowflake_at(model::EPOCH_MS + int64_t{row.hours_old} * 3'600'000);
    const Value thread =
        object({{"id", Snowflake{new_id().value - age.value}},
                {"name", row.name},
                {"applied_tags", tags},
                {"flags", row.state == Row::Pinned ? model::channel_flag::PINNED_POST : 0},
                {"thread_metadata",
                 object({{"archived", row.state == Row::Archived}, {"locked", row.state == Row::Pinned}})}});
    const Value message = object({{"content", row.content},
                                  {"timestamp", timestamp(-row.hours_old * 3600)},
                                  {"attachments", attachment_records(world, files)}});
    Channel& post = add_post(world, forum, *world.person_by_name(row.author), thread, message);
    if (row.reply) post_message(world, post, *world.person_by_name("dan"), object({{"content", row.reply}}));
  }
  for (auto& [id, person] : world.people) person.last_read[QUESTIONS] = id_of(forum.record["last_message_id"]);
}

Answer change_settings(Call& call) {
  Channel& thread = call.channel();
  const std::string me = to_string(call.me->id);
  if (!is_in_thread(thread, call.me->id)) refuse(404, "Unknown Member", 10007);
  Value& members = thread.documents["members"];
  members.set(me, merged(members[me], call.body));
  call.world.tell(call.me->id, "THREAD_MEMBER_UPDATE", merged(members[me], object({{"guild_id", *thread.guild}})));
  return ok(members[me]);
}

// clang-format off
constexpr Route ROUTES[] = {
    {"POST", "/channels/:/threads", create},
    {"GET", "/channels/:/threads/search", search},
    {"PATCH", "/channels/:/thread-members/@me/settings", change_settings},
};
// clang-format on

}

Channel& add_post(World& world, const Channel& forum, Person& author, const Value& thread, const Value& message) {
  Channel& post = add_thread(world, forum, author, thread);
  post_message(world, post, author, merged(message, object({{"id", post.id}})));
  post.record.set("last_message_id", post.id);
  world.channels.at(forum.id).record.set("last_message_id", std::max(id_of(forum.record["last_message_id"]), post.id));
  for (const Snowflake id : {post.id, forum.id}) author.last_read[id] = std::max(author.last_read[id], post.id);
  return post;
}

extern const Subject THREADS{.routes = ROUTES, .furnish = furnish_posts};

}
