#pragma once

#include <cstdint>
#include <optional>

#include "app/app.h"
#include "discord/model/user.h"
#include "toolkit/fwd.h"

// All about somebody, over the whole window.
namespace ui::profile {

enum class Section : uint8_t { Activity, MutualFriends, MutualServers, Board };

// Closes the small popout. No section: the first there is.
void open_full_profile(App&, const discord::model::User&, std::optional<discord::model::Snowflake> guild = {},
                       std::optional<Section> = {});
void close_full_profile(App&);
bool is_full_profile_open(App&);
void leave_for_conversation(App&, discord::model::Snowflake user);  // what "Message" does there
void draw_full_profile(App&, toolkit::Context&);

}
