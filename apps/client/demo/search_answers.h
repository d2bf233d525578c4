#pragma once

#include <string_view>

#include "demo/world.h"

namespace demo {

json::Value search_messages(const World&, std::string_view query);  // `query`: as in the request's path
json::Value build_mentions(const World&);                           // newest first

}
