#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/message.h"
#include "toolkit/fwd.h"

namespace ui::chat {

// A message in words for a screen reader: who, what and when, in one sentence. Covered spoilers stay hidden.
std::string spoken_message(App&, const discord::model::Message&);

// For lists outside of the channel: tells screen readers that the next control, such as "Jump", is about this message.
void tell_message_with_next(App&, toolkit::Ui&, const discord::model::Message&);

}
