#pragma once

#include <string>
#include <string_view>

namespace markdown {

// For previews, in which nothing can be clicked open: "[SPOILER]" stands in the place of each.
std::string without_spoilers(std::string_view text);

}
