#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace text {

// Writes the standard alphabet with "=" at the end. Also reads the alphabet for addresses, and texts without "=".
std::string base64(std::string_view bytes);
std::optional<std::string> from_base64(std::string_view);

// Writes everything but letters, digits and `plain` as %XX.
std::string percent_encode(std::string_view, std::string_view plain = "-._~");
std::string percent_decode(std::string_view);  // a "%" without two digits stays

// For values in queries and forms, where a space is written as a plus sign.
std::string form_encode(std::string_view);
std::string form_decode(std::string_view);

// Writes only control characters, `unsafe` and everything beyond ASCII as %XX.
std::string percent_escape(std::string_view, std::string_view unsafe);

}
