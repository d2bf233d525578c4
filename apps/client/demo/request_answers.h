#pragma once

#include "backend/commands/media.h"
#include "backend/commands/requests.h"
#include "demo/world.h"

namespace demo {

void load_theme_source(const WorldRef&, backend::commands::LoadThemeSource&&);  // uses the real network

void answer_request(const WorldRef&, backend::commands::HttpRequest&&);  // chosen by the path; most are refused
void catch_up(const WorldRef&, backend::commands::CatchUp&&);

}
