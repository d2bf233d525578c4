#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "discord/model/message.h"

namespace format {

// Of a message that tells of an event: "Pebble joined the server. Say hi! 👋"; none: it shows its own text.
std::optional<std::string> system_message_text(const discord::model::Message&, std::string_view who);

}
