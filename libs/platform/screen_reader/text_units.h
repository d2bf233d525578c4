#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "platform/screen_reader/tree.h"

namespace screen_reader {

enum class Unit : uint8_t { Character, Word, Sentence, Line, Paragraph };

std::string_view part_of(std::string_view text, Span);

// The word, line etc. around a place, including what separates it from the next one. Between two words, the first one.
Span unit_at(const FieldText&, size_t place, Unit);

// Where some letters of one line are on the screen.
Box box_of(const FieldText&, const Box& whole, Span);
size_t place_at(const FieldText&, const Box& whole, int x, int y);

}
