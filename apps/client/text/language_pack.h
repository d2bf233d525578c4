#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "text/i18n.h"

namespace i18n {

// The texts of one language, numbered like their keys. A text without a translation is empty.
class LanguagePack {
 public:
  // `packed`: raw DEFLATE of the texts, a NUL after each. None: the bytes are damaged or hold another number of texts.
  static std::optional<LanguagePack> unpack(std::string_view packed, size_t texts);

  std::string_view text(size_t number) const;  // empty: there is no translation

 private:
  std::string texts_;
  std::vector<uint32_t> ends_;
};

// A text may have several forms, of which a count chooses one. Then it consists of "\x01" and the name of the counted
// gap, and for each form "\x1F", its category, "\x1E" and its text. A category is one of the language's plural
// categories, or an exact count such as "=0". Returns the form for these values, or the text itself if it has no forms.
// None: no form fits, and there is no "other".
std::optional<std::string_view> form_for(std::string_view text, std::string_view language,
                                         std::initializer_list<Gap> values);

std::string fill_gaps(std::string_view text, std::initializer_list<Gap> values);

}
