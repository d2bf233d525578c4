#include "text/format/file_names.h"

#include "base/text/encodings.h"
#include "base/text/strings.h"

namespace format {

// Removes characters that change the direction of writing: they could make a program's name look like a picture's.
std::string file_name(std::string_view name) {
  return text::keep(name, [](char32_t c) { return !(c >= 0x202A && c <= 0x202E) && !(c >= 0x2066 && c <= 0x2069); });
}

std::string file_name_in(std::string_view address) {
  address = address.substr(0, address.find_first_of("?#"));
  return file_name(text::percent_decode(address.substr(address.rfind('/') + 1)));
}

}
