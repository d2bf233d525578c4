#pragma once

#include "app/app.h"
#include "store/store.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// Over the top of the list: how many messages came since one last read the channel. Leads to the first of them.
void draw_new_messages_bar(App&, Ui&, Snowflake channel, const store::HistoryState&, const Rect& list);

}
