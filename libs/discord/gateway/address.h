#pragma once

#include <chrono>
#include <memory>
#include <string>
#include <string_view>

#include "base/result.h"
#include "net/task.h"
#include "net/websocket.h"

namespace discord::gateway {

// Where a server has its gateway. The service says so when it is asked, and in READY where to resume. Any other server
// has it below its own address.
struct Addresses {
  std::string server;               // a login never follows a change of server
  std::string usual{}, resuming{};  // empty: not told yet
};

void take_resume_address(Addresses&, std::string_view named);  // what READY says

// Says why not in words for the user. The limit is that of each address.
net::Task<Result<net::WebSocket>> open_connection(std::shared_ptr<Addresses>, bool resumes,
                                                  std::chrono::milliseconds limit);

}
