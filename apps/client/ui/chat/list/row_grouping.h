#pragma once

#include <cstdint>
#include <string_view>

#include "discord/model/message.h"

namespace ui::chat {

using discord::model::Message;

int32_t local_day(std::string_view timestamp);  // the number of the day in local time; 0: the timestamp can't be read

// True: the same person wrote the message soon after the previous one, so it needs no header of its own.
bool continues(const Message&, const Message& previous);

}
