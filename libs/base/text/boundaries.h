#pragma once

#include <cstddef>
#include <string_view>
#include <utility>

// Where a cursor may stand. All places are in bytes.
namespace text {

// These move by what people see as one character: a letter with its accents, an emoji with its skin tone.
size_t character_after(std::string_view, size_t at);
size_t character_before(std::string_view, size_t at);

// Where the text that Backspace deletes begins. A vowel sign of Thai or Hindi is typed by itself, so it is also deleted
// by itself.
size_t typed_before(std::string_view, size_t at);

size_t word_end_after(std::string_view, size_t at);
size_t word_start_before(std::string_view, size_t at);
std::pair<size_t, size_t> word_at(std::string_view, size_t at);  // begin and end; between two words, those of the gap

}
