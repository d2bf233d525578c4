#pragma once

#include <optional>

#include "app/pages.h"
#include "discord/model/profile.h"

namespace app {

using discord::model::Snowflake, discord::model::UserProfile;

// Like app::load. With a guild: as that server's members see them. A page that edits it tells which opening of it this
// is, and each has the newest.
Loaded<UserProfile> load_profile(App&, Snowflake user, std::optional<Snowflake> guild = {}, uint32_t opening = 0);

// Called while the pointer is over a name: once it has rested there, the profile loads ahead of the click.
void prefetch_profile(App&, Snowflake user, std::optional<Snowflake> guild = {});

// What is there already, without asking: of that server, else of the account, else of any server they are in.
const UserProfile* find_profile(App&, Snowflake user, std::optional<Snowflake> guild = {});

// Edits every copy of the user's profile that is kept, whatever the server: for a change of my own.
void edit_profiles(App&, Snowflake user, const std::function<void(UserProfile&)>& edit);

// After I gave or took a role: the profile that is shown knows it at once.
void set_profile_role(App&, Snowflake guild, Snowflake user, Snowflake role, bool has);

void profile_changed(App&, Snowflake user);  // the gateway says so; what shows is fetched anew, and stays meanwhile
void forget_profile(App&, Snowflake user);   // it is asked for anew when next shown

}
