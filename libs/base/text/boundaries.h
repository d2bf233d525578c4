#pragma once

#include <cstddef>
#include <string_view>
#include <utility>

// Where a cursor may stand. All places are in bytes.
namespace text {

// What a reader takes for one character: a letter with its accents, an emoji with its skin tone.
size_t character_after(std::string_view, size_t at);
size_t character_before(std::string_view, size_t at);

// Where Backspace begins: a vowel sign of Thai or Hindi is typed by itself, and taken back by itself.
size_t typed_before(std::string_view, size_t at);

size_t word_end_after(std::string_view, size_t at);
size_t word_start_before(std::string_view, size_t at);
std::pair<size_t, size_t> word_at(std::string_view, size_t at);  // or the gap between two words

}
