#pragma once

#include "app/app.h"
#include "discord/routes/notification_settings.h"

// The account's settings for each server and its channels: mutes, levels, collapsed categories.
namespace app {

using discord::model::Snowflake;

// The change shows at once; a refusal takes it back. Changes of collapsed categories that still wait are sent with it.
void change_server_notifications(App&, Snowflake guild, const discord::routes::GuildNotificationChanges&);

// If the user lists only the channels that they have chosen, one that they have just made counts as chosen.
void choose_new_channel(App&, Snowflake channel);

// Categories are opened and closed often, so the changes are saved together, some seconds after the last one. Until
// then they are kept in ListMemory, where neither news from the service nor the program's end can undo them.
bool is_collapsed(App&, Snowflake category);
void set_collapsed(App&, Snowflake category, bool);
uint64_t collapse_changes(App&);               // their count, for layouts that are kept
void save_collapsed(App&, toolkit::Context&);  // in every frame

void end_mutes(App&, toolkit::Context&);  // in every frame

}
