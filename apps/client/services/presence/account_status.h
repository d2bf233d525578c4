#pragma once

#include "backend/commands/presence.h"
#include "discord/model/emoji.h"
#include "discord/settings_proto/user_settings.h"

namespace presence {

// What the account's settings say of how others see the user. `emoji`: the status's own, when a server of the user has
// it.
backend::commands::PresenceUpdate from_settings(const discord::settings_proto::UserSettings&,
                                                const discord::model::GuildEmoji* emoji);

}
