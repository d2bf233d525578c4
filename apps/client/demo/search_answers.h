#pragma once

#include "backend/commands/messages.h"
#include "demo/world.h"

namespace demo {

void search_messages(const WorldRef&, backend::commands::SearchMessages&&);
void fetch_mentions(const WorldRef&, backend::commands::FetchMentions&&);

}
