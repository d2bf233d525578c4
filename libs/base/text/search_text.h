#pragma once

#include <string>
#include <string_view>

namespace text {

// What somebody typed to find things by their names. Capitals, accents, vowel points and the width of Japanese letters
// are ignored, as long as readers see the same letter: "й" isn't "и".
class SearchText {
 public:
  SearchText() = default;
  explicit SearchText(std::string_view typed);

  bool empty() const { return letters_.empty(); }
  const std::string& letters() const { return letters_; }  // as they are compared: lower case, without accents

  // Where the typed letters begin in the name; npos: nowhere. If nothing was typed, 0 for every name.
  size_t place_in(std::string_view name) const;
  bool is_in(std::string_view name) const { return place_in(name) != std::string::npos; }
  bool begins(std::string_view name) const { return place_in(name) == 0; }
  bool is_spread_in(std::string_view name) const;  // finds the typed letters in their order, maybe with others between

 private:
  std::string letters_;
};

}
