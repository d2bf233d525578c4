#pragma once

#include <span>
#include <string_view>

#include "base/parcel.h"
#include "demo/world.h"

namespace demo {

struct CommandHandler {
  const void* command;  // base::type_key of its type
  std::string_view name;
  void (*answer)(const WorldRef&, const base::Parcel&);  // null: the demo ignores the command
};

std::span<const CommandHandler> command_handlers();

}
