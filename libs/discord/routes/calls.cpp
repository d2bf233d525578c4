#include "discord/routes/calls.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<json::Value> call_check(Snowflake conversation) {
  return {Get, path("/channels/{}/call", conversation)};
}

Route<> ring_everybody(Snowflake conversation) {
  return {Post, path("/channels/{}/call/ring", conversation), object({{"recipients", nullptr}})};
}

Route<> stop_ringing_me(Snowflake conversation) {
  return {Post, path("/channels/{}/call/stop-ringing", conversation), object({})};
}

Route<json::Value> stream_preview(std::string_view stream_key, int64_t unix_ms) {
  return {Get, path("/streams/{}/preview?version={}", stream_key, unix_ms)};
}

}
