#pragma once

#include <optional>

#include "discord/api/error.h"
#include "discord/routes/route.h"

namespace discord::routes {

// "Unknown Guild" and its like. Who deletes what somebody else has deleted meanwhile has succeeded; a server that
// doesn't know the route answers 404, too, with another code or none, and the protection against abuse refuses with 403
// and "Unknown Message" what is there.
inline bool is_gone(const http::ApiError& error) {
  return error.status == 404 && error.code >= 10'001 && error.code < 20'000;
}

// The server, group or conversation that its user leaves with this, or the server or channel that they delete.
std::optional<Snowflake> place_given_up(const Call&);

}
