#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The few things that a theme's stylesheet is read for: custom properties, fonts and imports. This is no full CSS
// parser: it skips what it can't read, and never fails.
namespace plindor::theme {

using Variables = std::map<std::string_view, std::string_view>;  // "--name": its raw value

// Points into the text from which it was read.
struct ThemeSheet {
  Variables variables;  // of the blocks for the root and for dark themes; the last declaration wins
  std::optional<std::string_view> universal_font_family, root_font_family;
};

std::string strip_comments(std::string_view css);
ThemeSheet read_sheet(std::string_view css_without_comments);

// The value with every var() replaced. References that form a circle, or are too deep or too long, become empty.
std::string resolve_vars(std::string_view value, const Variables&);

std::vector<std::string> font_family_list(std::string_view value, const Variables&);
std::vector<std::string> collect_imports(std::string_view css);  // the https addresses, in the sheet's order

size_t find_closing_paren(std::string_view, size_t behind_opening);  // npos: none

}
