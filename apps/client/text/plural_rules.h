#pragma once

#include <cstdint>
#include <string_view>

namespace i18n {

// "one", "few", "many" or "other": the form that the language, the first part of a locale code, uses for a count.
std::string_view plural_category(std::string_view language, uint64_t count);

}
