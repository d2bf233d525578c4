#pragma once

#include <utility>

#include "backend/command_handlers.h"
#include "backend/task_context.h"
#include "base/type_name.h"

// Helpers for the lines of the command table, in command_handlers.cpp.
namespace backend {

template <class Command> constexpr CommandHandler line_for(decltype(CommandHandler::run) run) {
  return {&base::type_key<Command>, base::type_name<Command>(), run};
}

// A handler's signature determines its command, and how it is carried out.
template <auto handler> struct Line;

template <class Command, void (*step)(NetworkSide&, Command&&)> struct Line<step> {
  using Handled = Command;
  static void run(NetworkSide& side, Command&& command) { step(side, std::move(command)); }
};

template <class Command, net::Task<> (*task)(TaskContext, Command)> struct Line<task> {
  using Handled = Command;
  static void run(NetworkSide& side, Command&& command) { net::spawn(task(side.session, std::move(command))); }
};

template <class Command, json::Value (*payload)(const Command&)> struct Line<payload> {
  using Handled = Command;
  static void run(NetworkSide& side, Command&& command) { side.session->gateway.send(payload(command)); }
};

template <auto handler>
constexpr CommandHandler on =
    line_for<typename Line<handler>::Handled>([](NetworkSide& side, const base::Parcel& command) {
      Line<handler>::run(side, std::move(command.look<typename Line<handler>::Handled>()));
    });

}
