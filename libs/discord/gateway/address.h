#pragma once

#include <chrono>
#include <memory>
#include <string>
#include <string_view>

#include "base/result.h"
#include "net/task.h"
#include "net/websocket.h"

namespace discord::gateway {

// The addresses of a server's gateway. The service names the usual one when asked, and in READY the one for resuming.
// Other servers have both below their own address.
struct Addresses {
  std::string server;               // fixed: the login must not go to another server
  std::string usual{}, resuming{};  // empty: not known yet
};

void take_resume_address(Addresses&, std::string_view named);  // the one in READY

// The error is a sentence for the user. `limit` holds for each address that is tried.
net::Task<Result<net::WebSocket>> open_connection(std::shared_ptr<Addresses>, bool resumes,
                                                  std::chrono::milliseconds limit);

}
