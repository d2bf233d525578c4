#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace text {

std::vector<std::string_view> split(std::string_view, char at);  // "a,,b": three parts
std::vector<std::string_view> words(std::string_view);           // between white space

// Keeps only the characters for which `wanted` returns true.
std::string keep(std::string_view, bool (*wanted)(char32_t));

// "Night Owl Club": "NOC". Empty if there is no word.
std::string initials(std::string_view name, size_t most_words);

// What a server's emoji may be called: everything but letters and digits of ASCII becomes '_'.
std::string emoji_name(std::string_view file_name);

std::string first_letters_or_digits(std::string_view, size_t count);
std::string without_number_separators(std::string_view);                            // "1 234,5": "12345"
std::string without_spaces_and_dashes(std::string_view);                            // codes, as people type them
std::string channel_name(std::string_view typed);                                   // "General Chat": "general-chat"
bool has_ending(std::string_view name, std::span<const std::string_view> endings);  // of files, in upper or lower case
std::string label_of_words(std::string_view words);                                 // "single_player": "Single player"
std::string printable_start(std::string_view bytes, size_t n);                      // other bytes as "."

std::string hex(std::string_view bytes);  // lower case
std::string random_hex(size_t bytes);     // safe for tokens: from the system's generator

}
