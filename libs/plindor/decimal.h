#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace plindor {

std::optional<double> read_decimal(std::string_view);  // the whole text, "+0.5" or "1e2"; finite numbers only
std::string decimal_text(double);  // the shortest text that gives the same number again, never with an exponent

}
