#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace text {

// Standard alphabet with "=" at the end; reading also takes the alphabet for addresses and no "=".
std::string base64(std::string_view bytes);
std::optional<std::string> from_base64(std::string_view);

// All but letters, digits and `plain` as %XX.
std::string percent_encode(std::string_view, std::string_view plain = "-._~");
std::string percent_decode(std::string_view);  // a "%" without two digits stays

// Values in queries and forms: a plus sign for a space.
std::string form_encode(std::string_view);
std::string form_decode(std::string_view);

// Only control characters, everything beyond ASCII and `unsafe` as %XX.
std::string percent_escape(std::string_view, std::string_view unsafe);

}
