#pragma once

#include "backend/commands/messages.h"
#include "demo/world.h"

namespace demo {

void search_messages(const WorldRef&, backend::commands::SearchMessages&&);
json::Value build_mentions(const World&);  // newest first

}
