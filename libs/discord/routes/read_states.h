#pragma once

#include <cstdint>
#include <vector>

#include "discord/routes/route.h"

namespace discord::routes {

// Every answer contains the "token" for the next request.
Route<json::Value> ack(Snowflake channel, Snowflake message, const std::optional<std::string>& token);

Route<> mark_unread(Snowflake channel, Snowflake last_read, uint32_t mention_count);

struct ReadMark {
  Snowflake channel, message;
};
inline constexpr size_t MOST_READ_MARKS = 100;  // in one request

Route<> ack_bulk(const std::vector<ReadMark>& marks);

}
