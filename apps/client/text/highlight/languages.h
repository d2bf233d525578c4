#pragma once

#include <string_view>
#include <vector>

#include "text/highlight/highlight.h"

namespace highlight {

// How to recognise the tokens of a family of languages. Words are separated by spaces.
struct Language {
  std::string_view keywords, literals, types, builtins;
  std::string_view declarators;  // the word after one of these is a declared name
  std::string_view line_comments[2]{};
  std::string_view block_comment[2]{};  // opener, closer
  std::string_view quotes = "\"'";
  bool calls = false;  // a word before "(" is a function
  bool keys = false;   // "name: value"
  bool dollar_variables = false;
  bool sections = false;  // "[name]", and "name = value"
  bool attributes_and_macros = false;
  bool preprocessor = false;
  bool decorators = false;
  bool any_case = false;
};

bool has_word(std::string_view words, std::string_view word);

using Highlighter = std::vector<Span> (*)(std::string_view code);

// By the name in the message, in lower case. Null: an unknown language.
Highlighter highlighter_for(std::string_view language);

std::vector<Span> scan(const Language&, std::string_view code);

std::vector<Span> diff_lines(std::string_view code);
std::vector<Span> markup(std::string_view code);

}
