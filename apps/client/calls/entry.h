#pragma once

#include <optional>

#include "store/store.h"

namespace voice_call {

// Why the account can't enter the channel now, in words for the user. Null: it can, as far as is known. The service
// wouldn't answer such a join at all.
const char* why_no_entry(const store::Store&, std::optional<discord::model::Snowflake> guild,
                         discord::model::Snowflake channel);

}
