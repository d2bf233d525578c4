#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

// Events, described in a sentence with links.
namespace ui::chat {

void draw_pin_notice(App&, Ui&, const Message&);
void draw_thread_notice(App&, Ui&, const Message&);                           // with the thread's card
void draw_poll_notice(App&, Ui&, const Message&, std::string_view question);  // the poll has closed
void draw_friend_notice(App&, Ui&, const Message&);                           // a friend request was accepted

}
