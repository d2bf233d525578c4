#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "backend/commands/presence.h"
#include "backend/task_context.h"
#include "services/presence/presence.h"
#include "services/rpc/activities.h"

// Puts what programs on this machine report into the presence, with the service's names for game and pictures.
namespace backend {

// Games report every few seconds, so answers are kept; of names and asset lists also the failures.
struct GameActivities {
  std::map<std::string, std::string> names;       // by application
  std::map<std::string, rpc::AssetTable> assets;  // by application
  rpc::AssetTable external_assets;                // by link
  uint64_t generation = 0;                        // of the newest command, which alone may change the presence
};

net::Task<> share_local_activities_task(TaskContext, presence::Presence&, GameActivities&, uint64_t generation,
                                        commands::SetActivities);

}
