#pragma once

#include <span>
#include <vector>

#include "discord/model/snowflake.h"

namespace backend {

// For routes that take only so many ids at once.
std::vector<std::vector<discord::model::Snowflake>> id_batches(std::span<const discord::model::Snowflake>,
                                                               size_t at_once);

}
