#pragma once

#include "app/app.h"
#include "backend/events/games.h"
#include "discord/model/application.h"

namespace app {

using discord::model::AppInfo, discord::model::Snowflake;

// Games and other applications. Null: not known yet. All that a pass has looked for are then asked for together, once.
const AppInfo* find_application(App&, Snowflake);
void games_loaded(App&, const events::GameInfoLoaded&);

}
