#pragma once

#include <span>

#include "backend/command_queue.h"
#include "backend/network_side.h"

namespace backend {

struct CommandHandler {
  const void* command;  // base::type_key of its type
  void (*run)(NetworkSide&, const base::Parcel&);
};

std::span<const CommandHandler> command_handlers();

// Takes one command at a time, in the order sent, and never waits for the network.
net::Task<> run_command_loop(CommandQueue, EventSender);

}
