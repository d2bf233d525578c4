#pragma once

#include "app/app.h"
#include "store/history_state.h"
#include "ui/widgets/names.h"

namespace ui::chat {

bool counts_as_new(App&, const Message&);  // not mine, not hidden, and not deleted

// Over the top of the list: how many messages came since one last read the channel. Leads to the first of them.
void draw_new_messages_bar(App&, Ui&, Snowflake channel, const store::HistoryState&, const Rect& list);

std::optional<Rect> new_messages_bar(const Context&, Snowflake channel);  // where it lies; none: there is none

}
