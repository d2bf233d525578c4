#pragma once

#include <optional>

#include "app/pages.h"
#include "discord/model/profile.h"

namespace app {

using discord::model::Snowflake, discord::model::UserProfile;

// Like app::load. With a guild: the profile as that server's members see it. A page that edits the profile passes the
// number of its opening, and gets the newest one each time it opens.
Loaded<UserProfile> load_profile(App&, Snowflake user, std::optional<Snowflake> guild = {}, uint32_t opening = 0);

// Called while the pointer is over a name: once it has rested there, the profile loads ahead of the click.
void prefetch_profile(App&, Snowflake user, std::optional<Snowflake> guild = {});

// Returns what is loaded already: the profile in that server, else the account's, else that of any server they are in.
const UserProfile* find_profile(App&, Snowflake user, std::optional<Snowflake> guild = {});

// Edits every copy of the user's profile that is kept, whatever the server: for a change of my own.
void edit_profiles(App&, Snowflake user, const std::function<void(UserProfile&)>& edit);

// After I gave or took a role: the profile that is shown knows it at once.
void set_profile_role(App&, Snowflake guild, Snowflake user, Snowflake role, bool has);

void profile_changed(App&, Snowflake user);  // the gateway says so; one that shows stays until the new one is there
void forget_profile(App&, Snowflake user);   // it is asked for anew when next shown

}
