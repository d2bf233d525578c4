#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Texts cut to a number of characters. To a width, see ui::cut_to_width.
namespace text {

std::string_view first_characters(std::string_view, size_t count);
std::string_view first_bytes(std::string_view, size_t most);  // as many whole characters as they hold
std::string shortened(std::string_view, size_t count);        // with "…" behind them, if there were more

}
