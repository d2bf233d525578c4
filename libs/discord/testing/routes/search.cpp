/*
 * Searches the messages of one channel or of a whole guild, and collects the messages that mention
 * the caller. Both searches choose their channels and hand them to search, which tests each
 * message against the filters in the query, sorts the hits and cuts them to the limit. The
 * mentions go their own way, across the guild channels that the caller can view. Everything is
 * read from the world's channels and nothing in them is changed.
 */
#include <algorithm>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "discord/testing/call.h"
#include "discord/testing/routes.h"

// Message search. If a filter is given several times, only the first one counts.
namespace discord::testing {
namespace {

using json::Value;

bool has(const Value& message, std::string_view what) {
  if (what == "link") return message["content"].text().contains("://");
  if (what == "embed") return message["embeds"].items().size() > 0;
  if (what == "sticker") return message["sticker_items"].items().size() > 0;
  if (what == "snapshot") return message["message_snapshots"].items().size() > 0;
  if (what == "poll") return !message["poll"].is_null();
  // What is left is a kind of attachment, compared with the start of the content type. "sound"
  // looks for "audio", so "audio/ogg" passes, and "image" stays as it is. "file" becomes an empty
  // prefix, which fits every attachment.
  const std::string_view type = what == "file" ? "" : what == "sound" ? "audio" : what;
  return std::ranges::any_of(message["attachments"].items(),
                             [&](const Value& file) { return file["content_type"].text().starts_with(type); });
}

bool mentions(const Value& message, std::string_view id) {
  return std::ranges::any_of(message["mentions"].items(), [&](const Value& user) { return user["id"].text() == id; });
}

bool matches(const Call& call, const Value& message) {
  const auto passes = [&](std::string_view filter, auto&& test) {
    // A filter with an empty value lets every message pass, so a search without filters finds them
    // all.
    const std::string value = call.query(filter);
    return value.empty() || test(value);
  };
  // The comparison is exact: for a pinned message "true" passes and "1" doesn't.
  const auto is = [](std::string_view fact) { return [fact](std::string_view value) { return value == fact; }; };
  // Each word must occur somewhere, in whatever order and case, and may be part of a longer word:
  // "ten" is found in "Kitten".
  const auto holds_words = [&](const std::string& words) {
    const std::string content = text::lower(message["content"].text());
    return std::ranges::all_of(text::words(words), [&](auto word) { return content.contains(text::lower(word)); });
  };
  const Snowflake id = id_of(message["id"]);
  // The message must pass every filter, and the first failure ends the test. The id bounds are
  // exclusive: with min_id 5 and max_id 9, the ids 6 to 8 pass.
  return passes("content", holds_words) &&
         passes("mentions", [&](std::string_view user) { return mentions(message, user); }) &&
         passes("author_id", is(message["author"]["id"].text())) &&
         passes("channel_id", is(message["channel_id"].text())) &&
         passes("pinned", is(message["pinned"].boolean() ? "true" : "false")) &&
         passes("author_type", is(message["author"]["bot"].boolean() ? "bot" : "user")) &&
         passes("has", [&](std::string_view what) { return has(message, what); }) &&
         passes("min_id", [&](std::string_view least) { return id > model::id_from(least); }) &&
         passes("max_id", [&](std::string_view most) { return id < model::id_from(most); });
}

Answer search(const Call& call, const std::vector<const Channel*>& channels) {
  std::vector<const Value*> hits;
  for (const Channel* channel : channels) {
    // This holds for a search in a single channel too, not only for a guild.
    if (channel->record["nsfw"].boolean() && call.query("include_nsfw") != "true") continue;
    for (const Value& message : channel->messages)
      if (matches(call, message)) hits.push_back(&message);
  }
  // The highest id comes first, which is the newest message, as snowflakes grow with time. The
  // hits are pointers into the channels, so the channels mustn't change before the answer is
  // built.
  std::ranges::sort(hits, std::ranges::greater(), [](const Value* hit) { return id_of((*hit)["id"]); });
  Value groups = json::list();
  // Each hit is a group of its own, a list with one message. The total counts the hits before the
  // cut: 40 hits at a limit of 25 give 25 groups and a total of 40.
  for (size_t i = 0; i < std::min(hits.size(), call.limit(25)); ++i)
    groups.push(json::list({merged(*hits[i], json::object({{"hit", true}}))}));
  return ok(json::object({{"total_results", hits.size()}, {"messages", std::move(groups)}}));
}

Answer search_guild(Call& call) {
  const Snowflake guild = call.guild().id;
  std::vector<const Channel*> channels;
  // The permission has to be checked here, since search takes the channels as they come.
  for (const auto& [id, channel] : call.world.channels)
    if (channel.guild == guild && permissions_in(call.world, channel, call.me->id).has(model::VIEW_CHANNEL))
      channels.push_back(&channel);
  return search(call, channels);
}

Answer search_channel(Call& call) {
  return search(call, {&call.channel()});
}

// The inbox. Mentions of roles and of everyone aren't kept.
Answer recent_mentions(Call& call) {
  std::vector<Value> found;
  for (const auto& [id, channel] : call.world.channels) {
    // Channels outside a guild don't count for the inbox.
    if (!channel.guild || !permissions_in(call.world, channel, call.me->id).has(model::VIEW_CHANNEL)) continue;
    for (const Value& message : channel.messages)
      if (mentions(message, to_string(call.me->id))) found.push_back(message);
  }
  std::ranges::sort(found, std::ranges::greater(), [](const Value& message) { return id_of(message["id"]); });
  // The cut comes after the sorting, so the newest mentions stay. Without the minimum, resize
  // would pad a short list with empty values.
  found.resize(std::min(found.size(), call.limit(25)));
  return ok(found);
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/guilds/:/messages/search", search_guild},
    {"GET", "/channels/:/messages/search", search_channel},
    {"GET", "/users/@me/mentions", recent_mentions},
};
// clang-format on

}

extern const Subject SEARCH{.routes = ROUTES};

}
