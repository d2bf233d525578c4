#pragma once

#include "base/json/value.h"
#include "discord/settings_proto/user_settings.h"

namespace demo {

// The data that the service would send at the start of a session.
json::Value build_ready_payload();
discord::settings_proto::UserSettings build_user_settings();

}
