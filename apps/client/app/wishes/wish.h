#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

// A wish is what a lower room of ui wants of a higher one, which it may not include: open this profile, that settings
// page. It is a record in a header of this folder, and an app::Action:
//   app.later(wishes::ShareProfile{user});
// One line in main/wishes.cpp grants it; without that line the program doesn't link.
namespace app::wishes {

using discord::model::Snowflake;

}

namespace ui {
namespace wishes = app::wishes;
}
