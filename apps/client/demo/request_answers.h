#pragma once

#include "backend/commands/requests.h"
#include "demo/world.h"

namespace demo {

void answer_request(const WorldRef&, backend::commands::HttpRequest&&);  // by its path; most are refused

}
