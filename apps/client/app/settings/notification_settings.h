#pragma once

#include "app/app.h"
#include "discord/routes/notification_settings.h"

// The account's settings for each server and its channels: mutes, levels, collapsed categories.
namespace app {

using discord::model::Snowflake;

// Shows at once; a refusal takes it back. Collapse changes that wait go along.
void change_server_notifications(App&, Snowflake guild, const discord::routes::GuildNotificationChanges&);

// Who sees only the channels that they have chosen sees the one that they have just made, too.
void choose_new_channel(App&, Snowflake channel);

// Categories are opened and closed often, so they are saved together when that has ended. Until then the change is kept
// in ListMemory, where it outlives what the service says meanwhile, and the program's end.
bool is_collapsed(App&, Snowflake category);
void set_collapsed(App&, Snowflake category, bool);
uint64_t collapse_changes(App&);               // their count, for layouts that are kept
void save_collapsed(App&, toolkit::Context&);  // in every frame

void end_mutes(App&, toolkit::Context&);  // in every frame

}
