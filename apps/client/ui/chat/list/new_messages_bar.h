#pragma once

#include "app/app.h"
#include "store/history_state.h"
#include "ui/widgets/names.h"

namespace ui::chat {

bool counts_as_new(App&, const Message&);  // not mine, not hidden, and not deleted

// A bar over the top of the list: how many messages have come since the user last read the channel. A click on it leads
// to the first of them.
void draw_new_messages_bar(App&, Ui&, Snowflake channel, const store::HistoryState&, const Rect& list);

std::optional<Rect> new_messages_bar(const Context&, Snowflake channel);  // the bar's rectangle; none: there is no bar

}
