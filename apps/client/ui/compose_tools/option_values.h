#pragma once

#include <optional>
#include <string_view>

#include "base/result.h"
#include "discord/model/slash_command.h"
#include "store/store.h"

namespace ui::compose_tools {

// The value that is sent for an option of a slash command. None: the user left it empty, which is allowed. An error is
// a text for the user.
Result<std::optional<json::Value>> option_value(const store::Store&, store::Snowflake channel,
                                                const discord::model::CommandOption&, std::string_view typed);

}
