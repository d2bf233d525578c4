#pragma once

#include <vector>

#include "discord/model/channel.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> channel(Snowflake channel);

struct NewChannel {
  std::string name;
  ChannelType type{};
  std::optional<Snowflake> parent;
  bool is_private = false;
  std::optional<Snowflake> let_in;  // who can see a private one anyway
};
Route<json::Value> create_channel(Snowflake guild, const NewChannel&);

struct ChannelMove {
  Snowflake channel;
  bool is_category = false;  // false: it goes under `parent`, and keeps its permissions
  std::optional<Snowflake> parent{};
  std::vector<Snowflake> siblings{};  // in their new order, with the channel
};
// Returns the siblings' new order. Those that others have moved meanwhile keep their places. The moved channel goes
// where the fewest siblings are on the wrong side of it.
std::vector<Snowflake> order_after(const ChannelMove&, std::vector<std::pair<int64_t, Snowflake>> others_by_position);
Route<> move_channel(Snowflake guild, const ChannelMove&);
Route<> delete_channel(Snowflake channel);
Route<json::Value> create_thread(Snowflake channel, std::string_view name, model::ChannelType);
Route<> open_thread(Snowflake thread);  // takes it out of the archive

// Opens a DM with one person, or a new group with several.
Route<json::Value> open_conversation(const std::vector<Snowflake>& recipients);

Route<json::Value> close_conversation(Snowflake channel, bool silent = false);  // silent: the group isn't notified
Route<> add_recipient(Snowflake group, Snowflake user);
Route<> answer_message_request(Snowflake channel, bool accept);
Route<json::Value> message_request_previews(const std::vector<Snowflake>& channels);

}
