#pragma once

#include <memory>

#include "backend/link.h"
#include "base/json/value.h"
#include "net/task.h"

// Rich Presence: programs on this machine report what the user does in them, through the socket discord-ipc-0 (to 9) in
// the session's runtime folder. Their reports become RpcActivity events.
namespace rpc {

using SharedUser = std::shared_ptr<json::Value>;  // the user in the handshake's answer; null while nobody is signed in

net::Task<> run_server(SharedUser, backend::EventSender);  // ends only when no name is free

}
