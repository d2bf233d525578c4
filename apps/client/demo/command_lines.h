#pragma once

#include <utility>

#include "base/type_name.h"
#include "demo/command_handlers.h"

// Helpers to write the lines of the demo's command table.
namespace demo {

// The command's type is taken from the answering function's signature.
template <auto answer> struct Line;

template <class Command, void (*answer)(const WorldRef&, Command&&)> struct Line<answer> {
  static void run(const WorldRef& world, const base::Parcel& command) {
    answer(world, std::move(command.look<Command>()));
  }
  static constexpr CommandHandler value{&base::type_key<Command>, base::type_name<Command>(), run};
};

template <auto answer> constexpr CommandHandler on = Line<answer>::value;
template <class Command> constexpr CommandHandler ignored{&base::type_key<Command>, base::type_name<Command>(),
                                                          nullptr};

}
