#pragma once

#include <cstdint>
#include <string_view>

#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> call_check(Snowflake conversation);  // {"ringable"}
Route<> ring_everybody(Snowflake conversation);
Route<> stop_ringing_me(Snowflake conversation);

Route<json::Value> stream_preview(std::string_view stream_key, int64_t unix_ms);  // {"url"}

}
