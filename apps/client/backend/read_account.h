#pragma once

#include <string_view>

#include "backend/events/session.h"

// An account of hundreds of servers takes a while to read, so the interface's thread never does it.
namespace backend {

events::Ready read_ready(std::string_view ready);
events::Snapshot read_snapshot(std::string_view ready);  // the text of an earlier READY; may be empty

}
