#include "discord/routes/read_states.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<json::Value> ack(Snowflake channel, Snowflake message, const std::optional<std::string>& token) {
  return {Post, path("/channels/{}/messages/{}/ack", channel, message), object({{"manual", false}, {"token", token}})};
}

Route<> mark_unread(Snowflake channel, Snowflake last_read, uint32_t mention_count) {
  return {Post, path("/channels/{}/messages/{}/ack", channel, last_read),
          object({{"manual", true}, {"mention_count", mention_count}})};
}

Route<> ack_bulk(const std::vector<ReadMark>& marks) {
  Value read_states = list();
  for (const auto& [channel, message] : marks)
    read_states.push(object({{"channel_id", channel}, {"message_id", message}, {"read_state_type", 0}}));
  return {Post, path("/read-states/ack-bulk"), object({{"read_states", read_states}})};
}

}
