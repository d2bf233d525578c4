#pragma once

#include <string>
#include <string_view>

#include "app/app.h"
#include "discord/model/user.h"
#include "toolkit/types.h"

// A reply to somebody's custom status goes to them as a message that quotes it.
namespace ui::profile {

void reply_to_status(App&, const discord::model::User&, std::string_view status, std::string_view text);

// An emoji, picked in a window at that place, goes to them with the quote.
void react_to_status(App&, discord::model::Snowflake user, std::string status, toolkit::Vec2 at);

// From the full profile: the quote waits in the message box of the conversation.
void quote_status_in_dm(App&, discord::model::Snowflake user, std::string_view status);

}
