#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Texts cut to a number of characters. ui::cut_to_width cuts them to a width.
namespace text {

std::string_view first_characters(std::string_view, size_t count);
std::string_view first_bytes(std::string_view, size_t most);  // as many whole characters as they hold
std::string shortened(std::string_view, size_t count);        // with "…" at the end if something was cut

}
