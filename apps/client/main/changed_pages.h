#pragma once

#include "app/app.h"
#include "discord/gateway/report.h"

namespace client {

// Server pages and the page of message requests are loaded by HTTP. An open one is loaded again when the gateway
// reports a change.
void reload_changed_pages(app::App&, const discord::gateway::Dispatch&);

}
