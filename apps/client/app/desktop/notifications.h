#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/message.h"

// Sounds and notifications for new messages.
namespace app {

struct Announcement {
  bool sounds = false, shows = false;  // the cue; a notification on the desktop
  std::string title, text;             // of the notification
};

Announcement announcement_of(App&, const discord::model::Message&);
void notify_message(App&, const discord::model::Message&);            // once everything that has arrived is handled
void announce_messages(App&, toolkit::Context&);                      // each frame, while the gateway is connected
void withdraw_notification(App&, discord::model::Snowflake message);  // one that shows, or waits for the gateway

}
