#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Characters and letters by the Unicode database.
namespace text {

bool is_white_space(char32_t);
bool is_letter_or_digit(char32_t);

// Full mappings: one character may become several.
std::string lower(std::string_view);
std::string upper(std::string_view);
std::string upper_first(std::string_view);

std::string_view trim(std::string_view);  // white space at both ends
size_t length(std::string_view);          // in characters

}
