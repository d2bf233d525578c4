#pragma once

#include "backend/commands/presence.h"
#include "backend/task_context.h"
#include "services/presence/presence.h"

namespace backend {

// Keeps the track that the user plays in the presence, until its job ends. It has a clock of its own, so that the
// window may rest meanwhile.
net::Task<> spotify_presence_task(TaskContext, presence::Presence&, commands::WatchSpotify);

}
