#pragma once

#include "app/app.h"
#include "discord/gateway/report.h"

namespace client {

// An open page about a server, or that of message requests, was loaded by HTTP, and asks anew when the gateway tells of
// a change.
void reload_changed_pages(app::App&, const discord::gateway::Dispatch&);

}
