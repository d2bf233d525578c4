#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/page_question.h"
#include "discord/model/snowflake.h"

namespace store {
struct HistoryState;
}

namespace app {

// The newest message that the service has; 0: none. The user's own messages that wait or have failed are below it.
discord::model::Snowflake newest_message(const store::HistoryState&);

// Whether load_older_messages would ask the service now. It is called in every frame that draws the list's beginning.
bool can_load_older(const store::HistoryState&);

void jump_to_unread(App&);  // the first message below the "NEW" line
void cancel_jump(App&);     // while its message is still being loaded

// As load_messages(). But if the user has left the channel far back, this loads its newest messages, and not those of
// years in between. The place that they have left is loaded again when they return.
void load_end(App&, discord::model::Snowflake channel);

// Loads the channel's messages, to count its mentions anew.
void load_for_badge(App&, discord::model::Snowflake channel);

// A page is in the store: goes on with what waited for it.
void history_arrived(App&, discord::model::Snowflake channel);

// A page that couldn't be read is asked for again by itself, less and less often, for as long as the channel shows.
void history_failed(App&, discord::model::Snowflake channel, const discord::model::PageQuestion&,
                    const std::string& error);

}
