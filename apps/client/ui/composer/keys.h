#pragma once

#include "app/app.h"
#include "discord/model/snowflake.h"

// The actions behind the message box's keys.
namespace ui::composer {

using discord::model::Snowflake;

// Sends what is in the message box, unless there is nothing to send or the text is too long.
void send(App&, Snowflake channel);
bool refuse_too_long(App&, std::string_view text);   // true: it can't be sent, and the user is told why
void draw_too_long_notice(App&, toolkit::Context&);  // a frame piece

void tell_typing(App&, Snowflake channel);        // at most every 8 seconds
void press_escape(App&, Snowflake channel);       // ends the reply, or marks what is new as read
void edit_last_message(App&, Snowflake channel);  // the user's own

}
