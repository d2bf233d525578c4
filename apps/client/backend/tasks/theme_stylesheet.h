#pragma once

#include <functional>
#include <string>

#include "backend/commands/media.h"
#include "backend/link.h"
#include "base/result.h"
#include "net/task.h"

namespace backend {

struct NetworkSide;

// Returns the sheets that the theme imports, then the theme, as one text. Imports that can't be loaded are left out.
using FetchText = std::function<net::Task<Result<std::string>>(std::string address)>;
net::Task<Result<std::string>> fetch_theme_css(std::string link, FetchText);

net::Task<> fetch_theme_task(EventSender, commands::LoadThemeSource);  // the demo's too
void load_theme_source(NetworkSide&, commands::LoadThemeSource&&);

}
