#pragma once

#include "app/app.h"
#include "store/history_state.h"

namespace ui::chat {

// For a screen reader: what others write while the channel is open.
void speak_new_messages(App&, const store::HistoryState&);

}
