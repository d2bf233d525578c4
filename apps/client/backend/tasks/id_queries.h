#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "discord/model/snowflake.h"

namespace backend {

// "ids=1&ids=2", as many queries as it takes: the service answers only so many ids at a time.
std::vector<std::string> id_queries(std::string_view name, std::span<const discord::model::Snowflake>, size_t at_once);

}
