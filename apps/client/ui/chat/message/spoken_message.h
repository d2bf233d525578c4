#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/message.h"
#include "toolkit/fwd.h"

namespace ui::chat {

// A message for somebody who hears it: who, what and when, in one sentence. Covered spoilers stay so.
std::string spoken_message(App&, const discord::model::Message&);

// Outside of the channel: the next control, a "Jump" or the like, is about this message.
void tell_message_with_next(App&, toolkit::Ui&, const discord::model::Message&);

}
