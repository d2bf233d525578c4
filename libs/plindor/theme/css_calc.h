#pragma once

#include <string>
#include <string_view>

namespace plindor::theme {

// Replaces each calc() by its result: "calc(100% - 10px)" becomes "90%". If one can't be calculated, only "calc(" and
// ")" are removed.
std::string resolve_calc(std::string_view value);

}
