#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

// Every way to change the overwrites of the channel whose settings show. A moderator who hides it from everyone or from
// a role of hers gets an overwrite of her own, with which she still sees it; else whoever locks themselves out is asked
// first.
namespace ui::channel_settings {

PermissionOverwrite overwrite_for(const Channel&, Snowflake holder);  // an empty one if it has none

void save_overwrite(App&, const PermissionOverwrite& before, const PermissionOverwrite& edited);  // of a draft
void add_overwrite(App&, const PermissionOverwrite& empty, app::Action added);
void remove_overwrite(App&, Snowflake holder);
void set_private(App&, bool is_private);
void sync_with_category(App&, Snowflake channel);  // who will and won't see the channel then, its user is told first

bool is_changing_overwrite(App&, Snowflake holder);
bool is_removing_overwrite(App&, Snowflake holder);
bool is_syncing(App&);

}
