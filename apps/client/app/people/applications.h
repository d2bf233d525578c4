#pragma once

#include "app/app.h"
#include "backend/events/games.h"
#include "discord/model/application.h"

namespace app {

using discord::model::AppInfo, discord::model::Snowflake;

// Games and other applications. Null: not known yet; asked for once, all that a pass wanted together.
const AppInfo* find_application(App&, Snowflake);
void games_loaded(App&, const events::GameInfoLoaded&);

}
