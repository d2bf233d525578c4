#pragma once

#include <vector>

#include "app/app.h"
#include "discord/model/user.h"

namespace ui::accounts {

// Those saved on this machine; in the demo, who is signed in.
std::vector<discord::model::User> known_accounts(App&);
bool is_active(App&, discord::model::Snowflake account);

}
