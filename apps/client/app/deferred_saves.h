#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

// A burst of changes costs one write.
namespace app {

void load_navigation(App&, discord::model::Snowflake account);
void save_navigation(App&);  // at once

void save_changed_navigation(App&, toolkit::Context&);  // each frame; writes two seconds after the last change

}
