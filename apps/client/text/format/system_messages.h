#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "discord/model/message.h"

namespace format {

// The text of a message about an event: "Pebble joined the server. Say hi! 👋". None: the message shows its own text,
// or the chat draws a sentence with further gaps.
std::optional<std::string> system_message_text(const discord::model::Message&, std::string_view who);

}
