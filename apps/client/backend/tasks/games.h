#pragma once

#include "backend/commands/games.h"
#include "backend/task_context.h"

namespace backend {

net::Task<> load_game_info_task(TaskContext, commands::FetchGameCovers);

}
