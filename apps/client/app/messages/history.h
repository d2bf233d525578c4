#pragma once

#include <string>
#include <vector>

#include "app/app.h"
#include "discord/model/message.h"
#include "discord/model/page_question.h"
#include "discord/model/snowflake.h"

namespace store {
struct HistoryState;
}

namespace app {

// The newest message that the service has; 0: none. The user's own messages that wait or have failed are below it.
discord::model::Snowflake newest_message(const store::HistoryState&);

// Loads the place where the user reads. If that is there, loads older messages, or those that are missing in the gap.
void load_further(App&, discord::model::Snowflake channel, bool fills_gap);

void jump_to_unread(App&);  // the first message below the "NEW" line
void cancel_jump(App&);     // while its message is still being loaded

// Loads the channel's messages, to count its mentions anew.
void load_for_badge(App&, discord::model::Snowflake channel);

// Called before a page goes into the store. If the message of a jump is gone, its user stays where they are.
void check_jump(App&, discord::model::Snowflake channel, const discord::model::PageQuestion&,
                const std::vector<discord::model::Message>& page);

// A page is in the store: goes on with what waited for it.
void history_arrived(App&, discord::model::Snowflake channel);

// A page that couldn't be read is asked for again by itself, less and less often, for as long as the channel shows.
void history_failed(App&, discord::model::Snowflake channel, const discord::model::PageQuestion&,
                    const std::string& error);

}
