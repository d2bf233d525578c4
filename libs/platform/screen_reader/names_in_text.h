#pragma once

#include <span>
#include <string>

#include "platform/screen_reader/tree.h"

// A text may hold letters that show as a name: "<@123>" as "@Ben". The reader hears the name, and its questions and
// wishes are about what it hears.
namespace screen_reader {

struct ShownName {
  Span letters;  // in whose place it shows
  std::string name;
};

void put_names(FieldText&, std::span<const ShownName>);  // in the text's order

// Where a part of what is heard is written. A name is taken whole.
Span written_span(const FieldText&, Span heard);

}
