#include "discord/routes/channels.h"

#include "discord/model/channel.h"
#include "discord/model/type_numbers.h"
#include "discord/routes/building.h"

namespace discord::routes {

Route<json::Value> channel(Snowflake channel) {
  return {Get, path("/channels/{}", channel)};
}

Route<> create_channel(Snowflake guild, const NewChannel& channel) {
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

Route<> reorder_channels(Snowflake guild, const std::vector<Snowflake>& siblings, std::optional<Snowflake> adopted,
                         std::optional<Snowflake> parent) {
  std::vector<Value> places;
  for (const Snowflake id : siblings) {
    const size_t position = places.size();
    places.push_back(
        id == adopted ? object({{"id", id}, {"lock_permissions", false}, {"parent_id", parent}, {"position", position}})
                      : object({{"id", id}, {"position", position}}));
  }
  return {Patch, path("/guilds/{}/channels", guild), fields_together(std::move(places))};
}

Route<> delete_channel(Snowflake channel) {
  return {Delete, path("/channels/{}", channel)};
}

Route<json::Value> create_thread(Snowflake channel, std::string_view name, bool is_private) {
  const ChannelType type = is_private ? ChannelType::PrivateThread : ChannelType::PublicThread;
  return {Post, path("/channels/{}/threads", channel),
          object({{"name", name},
                  {"type", int(type)},
                  {"auto_archive_duration", USUAL_ARCHIVE_MINUTES},
                  {"location", "Plus Button"}})};
}

Route<json::Value> open_conversation(const std::vector<Snowflake>& recipients) {
  return {Post, path("/users/@me/channels"), object({{"recipients", recipients}})};
}

Route<> close_conversation(Snowflake channel, bool silent) {
  return {Delete, path("/channels/{}?silent={}", channel, silent)};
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
