#pragma once

#include <chrono>
#include <string>
#include <string_view>

namespace text {

// With the month and weekday names of a language, in its order. `fields` is an ICU skeleton such as "yMMMd".
std::string localised_date(std::string_view locale, std::string_view fields, std::chrono::local_days);

}
