#include "backend/command_handlers.h"

#include <initializer_list>

namespace backend {
namespace {

struct CommandHandler {
  const void* command;  // base::type_key of its type
  void (*run)(const EventSender&, const base::Parcel&);
};

// What the interface asks -> who does it.
constexpr std::initializer_list<CommandHandler> COMMAND_HANDLERS = {};

}

net::Task<> run_command_loop(CommandQueue commands, EventSender events) {
  while (const std::optional<base::Parcel> command = co_await commands.pop()) {
    for (const CommandHandler& handler : COMMAND_HANDLERS) {
      if (handler.command == command->key()) handler.run(events, *command);
    }
  }
}

}
