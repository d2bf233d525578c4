#pragma once

#include <string>
#include <string_view>

namespace plindor::theme {

// Puts the result in the place of each calc(): "calc(100% - 10px)" is "90%". One that fails loses only its brackets.
std::string resolve_calc(std::string_view value);

}
