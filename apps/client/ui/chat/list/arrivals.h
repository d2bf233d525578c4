#pragma once

#include "app/app.h"
#include "store/history_state.h"

namespace ui::chat {

// Lets a screen reader say what others write while the user has the channel in sight.
void speak_new_messages(App&, discord::model::Snowflake channel, const store::HistoryState&);

}
