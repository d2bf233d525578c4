#pragma once

#include "app/app.h"
#include "backend/events/servers.h"
#include "discord/model/snowflake.h"

namespace app {

using discord::model::Snowflake;

// Makes an invite for the server's first channel and sends it to them.
void invite_user(App&, Snowflake guild, Snowflake user);
void invite_created(App&, const events::InviteCreated&);

}
