#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

// Every way to change the permission overwrites of the channel whose settings are shown. Users who hide the channel
// from everyone or from one of their roles get an overwrite of their own, so that they still see it. Other changes that
// lock them out are confirmed first.
namespace ui::channel_settings {

PermissionOverwrite overwrite_for(const Channel&, Snowflake holder);  // an empty one if it has none

void save_overwrite(App&, const PermissionOverwrite& before, const PermissionOverwrite& edited);  // of a draft
void add_overwrite(App&, const PermissionOverwrite& empty, app::Action added);
void remove_overwrite(App&, Snowflake holder);
void set_private(App&, bool is_private);
void sync_with_category(App&, Snowflake channel);  // first says who will gain or lose sight of it

bool is_changing_overwrite(App&, Snowflake holder);
bool is_removing_overwrite(App&, Snowflake holder);
bool is_syncing(App&);

}
