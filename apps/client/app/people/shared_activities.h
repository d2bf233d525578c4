#pragma once

#include <string>
#include <vector>

#include "app/app.h"
#include "backend/events/local.h"

// The games and the music that others see, while the user shares their activity.
namespace app {

void local_activity_changed(App&, events::RpcActivity&&);
std::vector<std::string> rich_presence_labels(App&);  // one for each program that reports, shared or not

void share_activities(App&, toolkit::Context&);  // in every frame; reports changes to the network thread
void share_activities_anew(App&);                // after READY
void watch_spotify_anew(App&);                   // the account's connections have changed

}
