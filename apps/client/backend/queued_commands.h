#pragma once

#include "backend/network_side.h"

// Commands that must reach the service in the order in which they were given.
namespace backend {

template <class Message> void queue_message(NetworkSide& side, Message&& message) {
  side.sends.push({side.session, std::move(message)});
}

}
