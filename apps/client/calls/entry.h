#pragma once

#include <optional>

#include "store/store.h"

namespace voice_call {

// Returns why the account can't join the channel now, in words for the user. Null: it can, as far as is known. The
// service doesn't answer a join that isn't allowed.
const char* why_no_entry(const store::Store&, std::optional<discord::model::Snowflake> guild,
                         discord::model::Snowflake channel);

}
