#pragma once

#include <span>
#include <string>

#include "app/app.h"
#include "discord/model/snowflake.h"

// The icon in the desktop's panel, with its menu and a badge for unread messages; and the desktop's notifications,
// which end once their message is read or deleted, or the account changes.
namespace app {

struct TrayItem {
  const char* label = nullptr;  // none: a separator
  void (*run)(App&) = nullptr;
};

void start_tray(App&, std::span<const TrayItem> menu);  // until then, the other functions do nothing
bool is_tray_shown(App&);
void update_tray(App&, toolkit::Context&);  // each frame

using discord::model::Snowflake;

struct ToldMessage {
  Snowflake channel{}, id{};
};

// A click on it opens the channel. The notification ends once the message is read, on any device, or deleted.
void show_notification(App&, std::string title, std::string text, const ToldMessage&);
void end_notification_of(App&, Snowflake message);

}
