#pragma once

#include <span>
#include <string_view>

#include "backend/network_side.h"
#include "base/parcel.h"

namespace backend {

struct CommandHandler {
  const void* command;  // base::type_key of its type
  std::string_view name;
  void (*run)(NetworkSide&, const base::Parcel&);
};

std::span<const CommandHandler> command_handlers();

}
