/*
 * Answers HTTP requests from prepared data and from what World remembers. answer_request first
 * sends the result under the request's key, then carries out the change that some requests ask
 * for, by a dispatch or through the message store. Both steps recognize a request with the same
 * small matchers, which look at path, method and body and change nothing, so answer and effect
 * agree. What no rule takes is refused with a text that fits the request.
 */
#include "demo/request_answers.h"

#include "backend/events/requests.h"
#include "backend/tasks/theme_stylesheet.h"
#include "base/text/encodings.h"
#include "base/text/strings.h"
#include "demo/data/profiles.h"
#include "demo/data/stickers.h"
#include "demo/message_answers.h"
#include "demo/message_store.h"
#include "demo/refusals.h"
#include "demo/search_answers.h"
#include "discord/model/channel.h"
#include "discord/model/relationship.h"
#include "text/i18n.h"

namespace demo {
namespace {

using json::list, json::object, json::Value;

// answer_request also cuts this prefix off to get the friend's id, so it has to end with the
// slash.
constexpr std::string_view RELATIONSHIPS = "/users/@me/relationships/";

struct Connection {
  std::string_view type, id, name;
  // An entry without a fourth value gets 1; the YouTube entry sets 0.
  int visibility = 1;
};
constexpr Connection CONNECTIONS[] = {
    {"epicgames", "e1", "DemoBuilder"},
    {"roblox", "4242", "demo-builder"},
    {"spotify", "demo-you", "You"},
    {"youtube", "UCdemo0000000000000000000", "You Tube", 0},
    {"steam", "76561190000000000", "demo-player"},
    {"github", "9", "you-dev"},
};

Value build_connections() {
  Value connections = list();
  for (const auto& [type, id, name, visibility] : CONNECTIONS) {
    connections.push(
        object({{"type", type}, {"id", id}, {"name", name}, {"visibility", visibility}, {"verified", true}}));
  }
  return connections;
}

// The method isn't looked at: a body with a nickname is what tells this from other requests about
// a relationship, such as "/ignore".
bool renames_friend(const backend::commands::HttpRequest& request) {
  return request.path.starts_with(RELATIONSHIPS) && request.body && request.body->has("nickname");
}

// "/channels/30?silent=false"
std::optional<std::string_view> closed_conversation(const backend::commands::HttpRequest& request) {
  constexpr std::string_view CHANNELS = "/channels/";
  const std::string_view path = request.path;
  if (request.method != backend::commands::Method::Delete || !path.starts_with(CHANNELS)) return {};
  // The question mark is required: a path without one is no match. In the example it is at 12 and
  // the prefix has 10 characters, so substr(10, 2) gives "30". The result points into request.path
  // and is valid only as long as the request.
  const size_t end = path.find('?');
  return end == path.npos ? std::nullopt : std::optional(path.substr(CHANNELS.size(), end - CHANNELS.size()));
}

// "/channels/12/threads": returns a new thread, as the service would.
std::optional<Value> start_thread(World& world, const backend::commands::HttpRequest& request) {
  constexpr std::string_view BEFORE = "/channels/", AFTER = "/threads";
  std::string_view path = request.path;
  // Without a body there is no type or name to copy, so the request isn't taken as a new thread.
  // World keeps nothing of the thread but the count of ids made; the answer alone carries it.
  if (!request.body || !path.starts_with(BEFORE) || !path.ends_with(AFTER)) return {};
  path.remove_prefix(BEFORE.size());
  path.remove_suffix(AFTER.size());
  const auto parent = discord::model::id_from(path);
  if (!parent) return {};
  return object({{"id", make_id(world)},
                 {"type", (*request.body)["type"]},
                 {"name", (*request.body)["name"]},
                 {"guild_id", guild_of(*parent)},
                 {"parent_id", *parent},
                 {"owner_id", ME},
                 {"thread_metadata", object({{"archived", false}, {"locked", false}})}});
}

// A conversation with the requested people, in the service's format.
Value build_conversation(World& world, const Value& recipients) {
  Value people = list();
  // An id that can't be read becomes an empty Snowflake rather than failing the whole request.
  for (const Value& id : recipients.items()) people.push(build_user(discord::model::id_from(id).value_or(Snowflake{})));
  return object({{"id", make_id(world)},
                 {"type", recipients.items().size() > 1 ? int(ChannelType::GroupDm) : int(ChannelType::Dm)},
                 {"recipients", std::move(people)}});
}

// "/channels/31/recipients/1002"
struct AddedPerson {
  Snowflake group, user;
};
// In the example the middle part is found at 12, so the group is substr(10, 2), "31", and the user
// is what follows it, "1002". Both ids must be readable. A path that ends with "/recipients/@me"
// has its own test in answer_to.
std::optional<AddedPerson> added_person(const backend::commands::HttpRequest& request) {
  constexpr std::string_view BEFORE = "/channels/", BETWEEN = "/recipients/";
  const std::string_view path = request.path;
  const size_t between = path.find(BETWEEN);
  if (request.method != backend::commands::Method::Put || !path.starts_with(BEFORE) || between == path.npos) return {};
  const auto group = discord::model::id_from(path.substr(BEFORE.size(), between - BEFORE.size()));
  const auto user = discord::model::id_from(path.substr(between + BETWEEN.size()));
  return group && user ? std::optional(AddedPerson{*group, *user}) : std::nullopt;
}

// "/channels/12/messages/34" deletes a message, "/channels/12/messages/34/reactions/%F0%9F%8D%B0/@me" adds or removes a
// reaction, "/channels/12/pins/34" pins or unpins a message.
struct ChangedMessage {
  // Stands for three kinds of change: is_pin marks a pin or unpin, an emoji marks a reaction, and
  // neither means that the message is deleted. Whether something is added or removed isn't kept
  // here; answer_request takes that from the method.
  Snowflake channel, message;
  std::optional<Value> emoji;
  bool is_pin = false;
};
std::optional<ChangedMessage> changed_message(const backend::commands::HttpRequest& request) {
  // The leading slash makes parts[0] empty, so "channels" is at 1. A pin or a deletion has five
  // parts and a reaction eight. The parts are split before decoding, so an encoded slash can't
  // shift them.
  const auto parts = text::split(request.path, '/');
  const bool is_reaction = parts.size() == 8 && parts[5] == "reactions" && parts[7] == "@me";
  // Unpinning is a Delete with five parts too, so both this and is_pin are true for it. That is
  // why is_pin has to be tested first wherever the two are told apart.
  const bool deletes = parts.size() == 5 && request.method == backend::commands::Method::Delete;
  const bool is_pin = parts.size() == 5 && parts[3] == "pins";
  // Past this line there are at least five parts, since each of the three flags checks the count
  // before it looks at a part.
  if (!(is_reaction || deletes || is_pin) || parts[1] != "channels" || (!is_pin && parts[3] != "messages")) return {};
  const auto channel = discord::model::id_from(parts[2]), message = discord::model::id_from(parts[4]);
  if (!channel || !message) return {};
  if (is_pin || deletes) return ChangedMessage{.channel = *channel, .message = *message, .is_pin = is_pin};
  const std::string emoji = text::percent_decode(parts[6]);  // "🍰", or "name:id"
  // "🍰" has no colon, so its id is null and the whole text is the name. "soup:55" gives the name
  // "soup" and the id 55.
  const size_t end = emoji.find(':');
  const auto id = end == emoji.npos ? std::nullopt : discord::model::id_from(std::string_view(emoji).substr(end + 1));
  return ChangedMessage{*channel, *message, object({{"id", id}, {"name", emoji.substr(0, end)}})};
}

// "/users/1001/profile?with_mutual_guilds=true&guild_id=10"
std::optional<Value> find_profile(std::string_view path) {
  constexpr std::string_view USERS = "/users/", PROFILE = "/profile?", GUILD = "guild_id=";
  // The example gives user 1001 and guild 10. Without a guild_id the profile is built for no
  // guild. All that follows "guild_id=" is read as the id, so it is expected to be the last
  // parameter.
  const size_t end = path.find(PROFILE), guild = path.find(GUILD);
  if (!path.starts_with(USERS) || end == path.npos) return {};
  const auto user = discord::model::id_from(path.substr(USERS.size(), end - USERS.size()));
  if (!user) return {};
  return build_profile(*user,
                       guild == path.npos ? std::nullopt : discord::model::id_from(path.substr(guild + GUILD.size())));
}

// Why the demo refuses this request: it needs a real account or would change something at the service.
std::string refusal(const backend::commands::HttpRequest& request) {
  constexpr std::pair<std::string_view, const char*> PAGES[] = {
      {"/gifs/", "GIFs come from Discord, so they need a real account (this is the demo)."},
      {"/quests/@me", "Quests come from Discord, so they need a real account (this is the demo)."},
      {"/collectibles-shop", "The Shop comes from Discord, so it needs a real account (this is the demo)."},
  };
  // These pages come before the check of the method, so they get their own text whatever is asked
  // of them.
  for (const auto& [path, text] : PAGES)
    if (request.path.starts_with(path)) return std::string(i18n::translate(text));
  // A member search counts as a question whatever its method is, so it isn't told that it would
  // have changed something.
  const bool only_asks = request.method == backend::commands::Method::Get || request.path.ends_with("/members-search");
  return only_asks ? needs_account() : nothing_changed();
}

// The first rule that fits wins, so the order is part of the behavior. An empty Value means
// success with nothing to return; an error is what the interface gets as a refusal. Changes to
// messages, friends and recipients are only acknowledged here and happen in answer_request.
Result<Value> answer_to(World& world, const backend::commands::HttpRequest& request) {
  constexpr std::string_view GUILDS = "/guilds/", PROFILE = "/profile";
  const std::string_view path = request.path;
  // Must come before the test for "/reactions/": the path of the user's own reaction contains that
  // too and would get the list of people.
  if (changed_message(request)) return Value();
  if (path.contains("/reactions/")) return list({build_user(PEBBLE), build_user(QUILL), build_user(BRISTLE)});
  if (renames_friend(request) || path.ends_with("/answers/@me")) return Value();
  if (path == "/users/@me/settings-proto/1") return object({});
  if (closed_conversation(request)) return object({});
  if (auto thread = start_thread(world, request)) return std::move(*thread);
  const bool answers_message_request = path.starts_with("/channels/") && path.ends_with("/recipients/@me");
  if (added_person(request) || answers_message_request) return Value();
  // The body tells opening a conversation from other requests to this path. In the same way,
  // "/users/@me" below is answered only without a body; with one it would be a change, and is
  // refused.
  if (request.body && path == "/users/@me/channels") return build_conversation(world, (*request.body)["recipients"]);
  if (!request.body && path == "/users/@me") return build_user(ME);
  if (path.starts_with(GUILDS) && path.ends_with(PROFILE)) {
    // "/guilds/10/profile" has 18 characters; without the 8 at each end, "10" is left.
    const std::string_view id = path.substr(GUILDS.size(), path.size() - GUILDS.size() - PROFILE.size());
    return build_guild_profile(discord::model::id_from(id).value_or(Snowflake{}));
  }
  if (path == "/users/@me/connections") return build_connections();
  if (path == "/users/@me/billing/subscriptions") return list();
  if (path.starts_with("/users/@me/mentions")) return build_mentions(world);
  // Only the parameters are handed on, so the channel or server named in the path doesn't narrow
  // the search.
  if (path.contains("/messages/search?")) return search_messages(world, path.substr(path.find('?') + 1));
  // Splitting "/channels/12/messages/pins?" at the slashes puts the channel at 2, after the empty
  // part and "channels".
  if (path.contains("/messages/pins?"))
    return pinned_messages(world, discord::model::id_from(text::split(path, '/')[2]).value_or(Snowflake{}));
  if (path.starts_with(RELATIONSHIPS) && path.ends_with("/ignore")) return Value();
  if (request.body && path.ends_with("/invites")) return object({{"code", "talverno-demo"}});
  if (auto profile = find_profile(path)) return std::move(*profile);
  if (path.starts_with("/stickers/") || path == "/sticker-packs") return answer_sticker_request(path);
  return std::unexpected(base::Error{refusal(request)});
}

}

// The answer goes out before the event that shows its effect. The key is copied rather than moved
// because the request is examined again below, and the views taken from its path need it until the
// end.
void answer_request(const WorldRef& world, backend::commands::HttpRequest&& request) {
  world->events.send(backend::events::RequestDone{request.key, answer_to(*world, request)});
  if (const auto channel = closed_conversation(request)) {
    return dispatch(*world, "CHANNEL_DELETE", object({{"id", *channel}, {"type", int(ChannelType::Dm)}}));
  }
  if (const auto changed = changed_message(request)) {
    // Put adds a pin or a reaction; other methods remove it.
    const bool puts = request.method == backend::commands::Method::Put;
    if (changed->is_pin) return pin_message(*world, changed->channel, changed->message, puts);
    if (!changed->emoji) return delete_message(*world, changed->channel, changed->message);
    return set_my_reaction(*world, changed->channel, changed->message, *changed->emoji, puts);
  }
  if (const auto added = added_person(request)) {
    return dispatch(*world, "CHANNEL_RECIPIENT_ADD",
                    object({{"channel_id", added->group}, {"user", build_user(added->user)}}));
  }
  // Most requests end here: their answer was all they needed.
  if (!renames_friend(request)) return;
  const std::string_view user = std::string_view(request.path).substr(RELATIONSHIPS.size());
  dispatch(*world, "RELATIONSHIP_UPDATE",
           object({{"id", user}, {"type", int(RelationshipType::Friend)}, {"nickname", (*request.body)["nickname"]}}));
}

// Reports success at once with an empty result, so the asker doesn't keep waiting.
void catch_up(const WorldRef& world, backend::commands::CatchUp&& asked) {
  world->events.send(backend::events::RequestDone{std::move(asked.key), {}});
}

// Runs the backend's own task instead of giving a prepared answer. It is spawned, so the handler
// returns before the theme has arrived.
void load_theme_source(const WorldRef& world, commands::LoadThemeSource&& load) {
  net::spawn(backend::fetch_theme_task(world->events, std::move(load)));
}

}
