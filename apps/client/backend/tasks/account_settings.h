#pragma once

#include <vector>

#include "backend/commands/presence.h"
#include "backend/task_context.h"
#include "discord/model/emoji.h"

namespace presence {
class Presence;
}

namespace backend {

// Writes status and custom status back into the account's settings.
net::Task<> save_status_task(TaskContext, commands::PresenceUpdate);

// For a READY without settings.
net::Task<> read_account_settings_task(TaskContext, presence::Presence&, std::vector<discord::model::GuildEmoji>);

}
