#pragma once

#include "backend/commands/presence.h"
#include "discord/model/emoji.h"
#include "discord/settings_proto/user_settings.h"

// How others see the user. `custom`: the emoji that a status names by its id, when a server of the user has it.
namespace presence {

json::Value status_emoji(const std::optional<discord::model::CustomStatus>&, const discord::model::GuildEmoji* custom);

// The status that the account's settings ask for.
backend::commands::PresenceUpdate from_settings(const discord::settings_proto::UserSettings&,
                                                const discord::model::GuildEmoji* custom);

}
