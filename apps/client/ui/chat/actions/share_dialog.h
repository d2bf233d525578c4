#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/fwd.h"

// The dialog that asks where to send a forwarded message, or a link to somebody's profile.
namespace ui::chat::share_dialog {

using discord::model::Snowflake;

void forward(App&, Snowflake channel, Snowflake message);
void share_profile(App&, Snowflake user);
void draw(App&, toolkit::Context&);

}
