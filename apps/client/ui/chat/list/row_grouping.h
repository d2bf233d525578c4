#pragma once

#include <cstdint>
#include <string_view>

#include "discord/model/message.h"

namespace ui::chat {

using discord::model::Message;

int32_t local_day(std::string_view timestamp);  // counts days; 0: it can't be read

// A message that the same person wrote soon after the previous one needs no header of its own.
bool continues(const Message&, const Message& previous);

}
