#pragma once

#include <optional>
#include <span>
#include <string>

#include "app/app.h"
#include "discord/model/snowflake.h"

// The icon in the desktop's panel, with its menu and the badge for what is unread.
namespace app {

struct TrayItem {
  const char* label = nullptr;  // none: a separator
  void (*run)(App&) = nullptr;
};

void start_tray(App&, std::span<const TrayItem> menu);  // before it, the rest does nothing
bool is_tray_shown(App&);
void update_tray(App&, toolkit::Context&);  // each frame

using discord::model::Snowflake;

// A click on it opens the channel. A conversation of two names who wrote, and opens again if it was closed since.
void show_notification(App&, std::string title, std::string text, Snowflake channel,
                       std::optional<Snowflake> writer = {});

}
