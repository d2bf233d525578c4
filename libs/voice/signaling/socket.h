#pragma once

#include <optional>
#include <string>

#include "base/result.h"
#include "net/task.h"
#include "net/websocket.h"
#include "voice/session/track.h"

namespace voice::signaling {

// A call tries four times over some seconds, a stream once. The error is fit for the user.
net::Task<Result<net::WebSocket>> connect_with_retry(Role, bool is_resume, std::string url,
                                                     std::optional<std::string> user_agent);

}
