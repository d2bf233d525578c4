#pragma once

#include <span>
#include <string>

#include "app/app.h"
#include "discord/model/snowflake.h"

// The icon in the desktop's panel, with its menu and the badge for what is unread; and the notifications, which end
// once they are read, deleted or of another account.
namespace app {

struct TrayItem {
  const char* label = nullptr;  // none: a separator
  void (*run)(App&) = nullptr;
};

void start_tray(App&, std::span<const TrayItem> menu);  // before it, the rest does nothing
bool is_tray_shown(App&);
void update_tray(App&, toolkit::Context&);  // each frame

using discord::model::Snowflake;

struct ToldMessage {
  Snowflake channel{}, id{};
};

bool is_read_or_gone(const store::Store&, const ToldMessage&);

// A click on it opens the channel. It goes once the message is read, on whatever device, or is no more.
void show_notification(App&, std::string title, std::string text, const ToldMessage&);
void end_notification_of(App&, Snowflake message);

}
