#include "discord/routes/channels.h"

#include <algorithm>

#include "discord/model/channel.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

std::vector<Snowflake> order_after(const ChannelMove& move, const Value& newest) {
  std::vector<std::pair<int64_t, Snowflake>> others;
  for (const Value& channel : newest.items()) {
    const auto id = model::id_from(channel["id"]);
    if (id && id != move.channel && std::ranges::count(move.siblings, *id) > 0 &&
        model::id_from(channel["parent_id"]) == move.parent)
      others.emplace_back(channel["position"].integer().value_or(0), *id);
  }
  return order_after(move, std::move(others));
}

}

std::vector<Snowflake> order_after(const ChannelMove& move, std::vector<std::pair<int64_t, Snowflake>> others) {
  if (others.empty()) return move.siblings;
  std::ranges::sort(others);
  const auto own = std::ranges::find(move.siblings, move.channel);
  std::vector<Snowflake> order;
  ptrdiff_t place = 0;
  for (int wrong = 0, fewest = 0; const auto& [position, id] : others) {
    order.push_back(id);
    wrong += std::find(move.siblings.begin(), own, id) == own ? 1 : -1;
    if (wrong > fewest) continue;
    fewest = wrong;
    place = std::ssize(order);
  }
  order.insert(order.begin() + place, move.channel);
  return order;
}

Route<json::Value> channel(Snowflake channel) {
  return {Get, path("/channels/{}", channel)};
}

Route<json::Value> create_channel(Snowflake guild, const NewChannel& channel) {
  Value body =
      without_nulls(object({{"name", channel.name}, {"type", int(channel.type)}, {"parent_id", channel.parent}}));
  if (channel.is_private) {
    const std::string view = std::to_string(1 << VIEW_CHANNEL);
    std::vector<Value> overwrites{object({{"id", guild}, {"type", 0}, {"allow", "0"}, {"deny", view}})};
    if (channel.let_in)
      overwrites.push_back(object({{"id", *channel.let_in}, {"type", 1}, {"allow", view}, {"deny", "0"}}));
    body.set("permission_overwrites", Value(std::move(overwrites)));
  }
  return {Post, path("/guilds/{}/channels", guild), std::move(body)};
}

Route<> move_channel(Snowflake guild, const ChannelMove& move) {
  const Path channels = path("/guilds/{}/channels", guild);
  const auto body_on = [move](const Value& newest) {
    std::vector<Value> places;
    for (const Snowflake id : order_after(move, newest)) {
      Value place = object({{"id", id}, {"position", places.size()}});
      if (id == move.channel && !move.is_category) {
        place.set("lock_permissions", false);
        place.set("parent_id", move.parent);
      }
      places.push_back(std::move(place));
    }
    return Value(std::move(places));
  };
  return {Patch, channels, Rebase{channels.text, body_on}};
}

Route<> delete_channel(Snowflake channel) {
  Route<> route{Delete, path("/channels/{}", channel)};
  route.record = "deletion of " + to_string(channel);  // waits for no other change, such as a new name
  return route;
}

Route<json::Value> create_thread(Snowflake channel, std::string_view name, ChannelType type) {
  return {Post, path("/channels/{}/threads", channel),
          object({{"name", name},
                  {"type", int(type)},
                  {"auto_archive_duration", USUAL_ARCHIVE_MINUTES},
                  {"location", "Plus Button"}})};
}

Route<> open_thread(Snowflake thread) {
  return {Patch, path("/channels/{}", thread), one_field("archived", false)};
}

Route<json::Value> open_conversation(const std::vector<Snowflake>& recipients) {
  return {Post, path("/users/@me/channels"), object({{"recipients", recipients}})};
}

Route<json::Value> close_conversation(Snowflake channel, bool silent) {
  Route<json::Value> route{Delete, path("/channels/{}?silent={}", channel, silent)};
  route.is_leaving = true;
  return route;
}

Route<> add_recipient(Snowflake group, Snowflake user) {
  return {Put, path("/channels/{}/recipients/{}", group, user)};
}

Route<> answer_message_request(Snowflake channel, bool accept) {
  constexpr int ACCEPTED = 2;
  const Path recipient = path("/channels/{}/recipients/@me", channel);
  if (!accept) return {Delete, recipient};
  return {Put, recipient, object({{"consent_status", ACCEPTED}})};
}

Route<json::Value> message_request_previews(const std::vector<Snowflake>& channels) {
  return {Get, path("/users/@me/message-requests/supplemental-data?channel_ids={}", channels)};
}

}
