#pragma once

#include <optional>

#include "discord/api/error.h"
#include "discord/routes/route.h"

namespace discord::routes {

// Somebody else has deleted it meanwhile, so deleting it has succeeded. A server that doesn't know the route answers
// 404 too, but names no thing.
inline bool is_gone_already(const Call& call, const http::ApiError& error) {
  return call.method == http::Method::Delete && !call.read_answer && error.status == 404 && error.code.value_or(0) != 0;
}

// The server, group or conversation that its user leaves with this, or the channel that they delete.
std::optional<Snowflake> place_given_up(const Call&);

}
