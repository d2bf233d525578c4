#pragma once

#include <memory>

#include "backend/link.h"
#include "base/json/value.h"
#include "net/task.h"

// Rich Presence: programs on this machine tell what the user does in them, through the socket discord-ipc-0 (to 9) in
// the session's runtime folder. What they say becomes RpcActivity events.
namespace rpc {

using SharedUser = std::shared_ptr<json::Value>;  // whom a handshake names; null while nobody is signed in

net::Task<> run_server(SharedUser, backend::EventSender);  // ends only when no name is free

}
