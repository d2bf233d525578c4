#pragma once

#include <optional>

#include "discord/api/error.h"
#include "discord/routes/route.h"

namespace discord::routes {

// True for "Unknown Guild" and the like: deleting what somebody else has already deleted counts as success. False for
// two similar refusals. A server that doesn't know the route answers 404 with another code or none. The protection
// against abuse answers 403 with "Unknown Message" for messages that do exist.
inline bool is_gone(const http::ApiError& error) {
  return error.status == 404 && error.code >= 10'001 && error.code < 20'000;
}

// The server, group or conversation that the user leaves by this request, or the server or channel that they delete.
std::optional<Snowflake> place_given_up(const Call&);

}
