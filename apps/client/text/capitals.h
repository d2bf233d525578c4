#pragma once

#include <string>
#include <string_view>

namespace i18n {

// A translated text in upper case, by the active language's rules: Turkish dots its İ, Greek drops its accents.
std::string in_capitals(std::string_view);

}
