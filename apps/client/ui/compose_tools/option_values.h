#pragma once

#include <optional>
#include <string_view>

#include "base/result.h"
#include "discord/model/slash_command.h"
#include "store/store.h"

namespace ui::compose_tools {

// What is sent for an option of a slash command; none: it was left empty, and may be. An error is for the user to read.
Result<std::optional<json::Value>> option_value(const store::Store&, store::Snowflake channel,
                                                const discord::model::CommandOption&, std::string_view typed);

}
