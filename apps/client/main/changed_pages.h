#pragma once

#include <span>
#include <string_view>

#include "app/app.h"
#include "base/json/value.h"
#include "discord/gateway/report.h"
#include "discord/routes/route.h"

namespace client {

// Lists of the settings windows are loaded by HTTP. What the gateway calls a change of one -> the route that is asked
// anew then, if it shows.
struct ChangedPage {
  std::string_view dispatch;
  discord::routes::Call (*route)(const json::Value& data);
};

std::span<const ChangedPage> changed_pages();

void reload_changed_pages(app::App&, const discord::gateway::Dispatch&);

}
