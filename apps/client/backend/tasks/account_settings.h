#pragma once

#include "backend/commands/presence.h"
#include "backend/task_context.h"

namespace presence {
class Presence;
}

namespace backend {

// Writes status and custom status back into the account's settings.
net::Task<> save_status_task(TaskContext, commands::PresenceUpdate);

// For a READY without settings. Others see a custom emoji of the status as soon as the interface has changed it.
net::Task<> read_account_settings_task(TaskContext, presence::Presence&);

}
