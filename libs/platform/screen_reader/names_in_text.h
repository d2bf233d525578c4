#pragma once

#include <span>
#include <string>

#include "platform/screen_reader/tree.h"

// A text field may show some letters as a name: "<@123>" as "@Ben". Screen readers get the name, so the places in their
// questions and requests count in the text with names.
namespace screen_reader {

struct ShownName {
  Span letters;  // the letters that the name replaces
  std::string name;
};

void put_names(FieldText&, std::span<const ShownName>);  // in the order of the text

// Converts a part of the text with names to the places in the written text. A name is always taken as a whole.
Span written_span(const FieldText&, Span heard);

}
