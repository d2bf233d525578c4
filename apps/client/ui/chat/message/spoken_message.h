#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/message.h"

namespace ui::chat {

// A message for somebody who hears it: who, what and when, in one sentence. Spoilers stay covered.
std::string spoken_message(App&, const discord::model::Message&);

}
