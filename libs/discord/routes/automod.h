#pragma once

#include "discord/routes/route.h"

namespace discord::routes {

Route<> clear_mention_raid(Snowflake guild);

}
