#pragma once

#include <string>
#include <string_view>

namespace text {

// Whether all letters belong to a script of that language, such as "en_US". Its dictionary knows no other words.
bool is_written_in(std::string_view word, const std::string& language);

}
