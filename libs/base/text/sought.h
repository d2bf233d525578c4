#pragma once

#include <string>
#include <string_view>

namespace text {

// What somebody typed to find things by their names. Whether letters are capital, accented or pointed doesn't count,
// nor how wide they are in Japanese, as long as readers take them for the same letter: "й" isn't "и".
class Sought {
 public:
  Sought() = default;
  explicit Sought(std::string_view typed);

  bool empty() const { return letters_.empty(); }
  const std::string& letters() const { return letters_; }  // as they are compared: small, without accents

  // Where the typed letters begin in the name; npos: nowhere. If nothing was typed, at the front of every name.
  size_t place_in(std::string_view name) const;
  bool is_in(std::string_view name) const { return place_in(name) != std::string::npos; }
  bool begins(std::string_view name) const { return place_in(name) == 0; }
  bool is_spread_in(std::string_view name) const;  // the typed letters stand there in order, maybe with others between

 private:
  std::string letters_;
};

}
