#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

// The dialogs that a server's menus open. Each closes when its server is gone.
namespace ui::guild_menu {

using discord::model::Snowflake;

void open_notification_settings(App&, Snowflake guild);
void draw_notification_settings(App&, toolkit::Context&);

void open_privacy_settings(App&, Snowflake guild);
void draw_privacy_settings(App&, toolkit::Context&);

void open_security_actions(App&, Snowflake guild);
void draw_security_actions(App&, toolkit::Context&);

void open_raid_report(App&, Snowflake guild);
void draw_raid_report(App&, toolkit::Context&);

bool has_active_threads(App&, Snowflake guild);
void open_active_threads(App&, Snowflake guild);
void draw_active_threads(App&, toolkit::Context&);

}
