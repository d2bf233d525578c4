#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/app.h"
#include "discord/model/custom_status.h"

namespace app {

using discord::model::CustomStatus, discord::model::Snowflake;

std::string own_status(App&);  // "online", "idle", "dnd", "invisible"

// What the dot beside a person shows. Mine is "offline" without a connection, whatever I have chosen.
std::string_view shown_status(App&, Snowflake user);

// Both show at once and are saved in the account's settings.
void set_status(App&, std::string_view status);
void set_custom_status(App&, std::optional<CustomStatus>);

void tell_status(App&);       // what shows here, to others; nothing before it is known
void tell_status_anew(App&);  // after READY; what was chosen without a line is saved, too
void status_refused(App&);    // the gateway can't read it: until another one is set, nobody is told of it

}
