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

void tell_status(App&);       // sends the status that shows here to others, once it is known
void tell_status_anew(App&);  // after READY; also saves what was chosen while offline
void status_refused(App&);    // the gateway can't read the custom status: it isn't sent until the user sets another

}
