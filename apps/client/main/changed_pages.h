#pragma once

#include <span>
#include <string_view>

#include "app/app.h"
#include "discord/gateway/report.h"

namespace client {

// What the gateway calls a change that an open page about a server may show.
std::span<const std::string_view> changes_of_servers();

// Such pages are loaded by HTTP, and ask anew then.
void reload_changed_pages(app::App&, const discord::gateway::Dispatch&);

}
