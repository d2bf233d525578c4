#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

namespace app {

// A page is in the store: goes on with what waited for it.
void history_arrived(App&, discord::model::Snowflake channel);

}
