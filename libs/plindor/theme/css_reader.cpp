/*
 * Reads custom properties and font families from a theme's CSS and resolves the var() references
 * in them. read_sheet walks along the braces and passes each innermost block to read_block, which
 * stores what it needs in the sheet; resolve_vars and font_family_list later work with variables
 * gathered this way. read_sheet doesn't remove comments, so strip_comments has to run before it,
 * while collect_imports does so by itself. find_closing_paren is also used for calc().
 */
#include "plindor/theme/css_reader.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/strings.h"

namespace plindor::theme {
namespace {

constexpr size_t NONE = std::string_view::npos;

bool is_root_selector(std::string_view selector) {
  constexpr std::string_view ROOTS[] = {":root", "html", "body", ".theme-dark", ".theme-midnight", ".visual-refresh"};
  const std::string lower = text::lower(selector);
  // A selector for the light theme alone is left out, even if it also contains "html" or "body". A
  // list that names both themes counts.
  if (lower.contains(".theme-light") && !lower.contains(".theme-dark")) return false;
  // The names may stand anywhere in the selector, so "html.theme-dark" and ":root, .app" count as
  // well.
  return std::ranges::any_of(ROOTS, [&](std::string_view root) { return lower.contains(root); });
}

bool is_universal_selector(std::string_view selector) {
  return std::ranges::any_of(text::split(selector, ','), [](std::string_view part) {
    part = text::trim(part);
    // Matches "*" itself and the likes of ".app *", but not "*.app".
    return part == "*" || part.ends_with(" *");
  });
}

std::string_view plain_value(std::string_view value) {
  constexpr std::string_view IMPORTANT = "!important";
  value = text::trim(value);
  while (value.ends_with(IMPORTANT)) value.remove_suffix(IMPORTANT.size());
  // Trimmed again because "red !important" leaves a space behind "red".
  return text::trim(value);
}

void read_block(ThemeSheet& sheet, std::string_view selector, std::string_view body) {
  const bool is_root = is_root_selector(selector), is_universal = is_universal_selector(selector);
  if (!is_root && !is_universal) return;
  for (const std::string_view declaration : text::split(body, ';')) {
    const size_t colon = declaration.find(':');
    // Skips pieces that are no declaration, like the white space behind the last semicolon.
    if (colon == NONE) continue;
    const std::string_view name = text::trim(declaration.substr(0, colon));
    const std::string_view value = plain_value(declaration.substr(colon + 1));
    if (name.starts_with("--")) {
      // A later declaration of the same name replaces the earlier one.
      if (is_root) sheet.variables[name] = value;
    } else if (text::lower(name) == "font-family") {
      (is_universal ? sheet.universal_font_family : sheet.root_font_family) = value;
    }
  }
}

// Resolves one value. Has limits, so that a hostile theme can't cause endless work.
class Resolver {
 public:
  // Keeps only a reference, so the variables must outlive the resolver.
  explicit Resolver(const Variables& variables) : variables_(variables) {}

  std::string resolve(std::string_view value, int depth) {
    if (depth > MOST_DEPTH || value.size() > MOST_BYTES) return {};
    std::string text(value);
    // Searches from the beginning after each replacement, so a "var(" in the inserted text is
    // resolved too.
    for (size_t start; (start = text.find("var(")) != NONE;) {
      // Checked in each round, since a replacement can make the text grow. The budget is shared by
      // all nested calls and so limits the replacements for the whole value.
      if (text.size() > MOST_BYTES || budget_ == 0) return {};
      --budget_;
      const size_t inside = start + 4, end = find_closing_paren(text, inside);
      if (end == NONE) break;
      text.replace(start, end + 1 - start, referenced(std::string_view(text).substr(inside, end - inside), depth));
    }
    return text;
  }

 private:
  static constexpr int MOST_DEPTH = 12;
  static constexpr size_t MOST_BYTES = 4096;

  // Resolves "--name" or "--name, fallback".
  std::string referenced(std::string_view reference, int depth) {
    const size_t comma = reference.find(',');
    const auto found = variables_.find(text::trim(reference.substr(0, comma)));
    // The fallback is used only for an unknown name. It may contain var() itself, so it is
    // resolved as well.
    if (found == variables_.end())
      return comma == NONE ? "" : resolve(text::trim(reference.substr(comma + 1)), depth + 1);
    // A variable that leads back to itself gives nothing: with "--a: var(--b)" and "--b: var(--a)"
    // the second visit to "--a" ends here.
    if (std::ranges::count(under_way_, found->first)) return {};
    under_way_.push_back(found->first);
    std::string value = resolve(found->second, depth + 1);
    under_way_.pop_back();
    return value;
  }

  const Variables& variables_;
  // The names being resolved at the moment, outermost first; each is removed once its value is
  // complete, so it may occur again side by side.
  std::vector<std::string_view> under_way_;
  int budget_ = 2000;
};

// Splits a list at its commas and removes quotes. A comma in quotes belongs to the name.
std::vector<std::string> unquoted_names(std::string_view list) {
  // Begins with one empty name, so that back() is valid from the first letter on.
  std::vector<std::string> names(1);
  char quote = 0;
  for (const char letter : list) {
    // Within quotes only the same sign closes them, so an apostrophe between double quotes stays
    // part of the name.
    if (quote ? letter == quote : letter == '"' || letter == '\'')
      quote = quote ? 0 : letter;
    else if (letter == ',' && !quote)
      names.emplace_back();
    else
      names.back() += letter;
  }
  return names;
}

std::string_view imported_address(std::string_view statement) {
  statement = text::trim(statement);
  // Accepts both url(...) and a plain string behind "@import", with or without quotes inside
  // url().
  if (statement.starts_with("url(")) statement = text::trim(statement.substr(4));
  if (statement.starts_with('"') || statement.starts_with('\''))
    return statement.substr(0, statement.find(statement[0], 1)).substr(1);
  return statement.substr(0, statement.find_first_of(" );"));
}

}

std::string strip_comments(std::string_view css) {
  std::string stripped;
  for (size_t start; (start = css.find("/*")) != NONE;) {
    stripped += css.substr(0, start);
    const size_t end = css.find("*/", start + 2);
    css.remove_prefix(end == NONE ? css.size() : end + 2);
  }
  return stripped.append(css);
}

// Reads only blocks that contain no other block, which also finds those inside @media.
ThemeSheet read_sheet(std::string_view css) {
  ThemeSheet sheet;
  size_t cursor = 0;
  for (size_t brace = css.find_first_of("{}"); brace != NONE;) {
    const size_t next = css.find_first_of("{}", brace + 1);
    // An opening brace directly followed by a closing one encloses an innermost block. In "@media
    // x{:root{--a:1}}" the first brace is followed by another opening one and skipped, and the
    // second gives the selector ":root".
    if (css[brace] == '{' && next != NONE && css[next] == '}')
      read_block(sheet, css.substr(cursor, brace - cursor), css.substr(brace + 1, next - brace - 1));
    // The text behind the latest brace is where the next selector begins.
    cursor = brace + 1;
    brace = next;
  }
  return sheet;
}

std::string resolve_vars(std::string_view value, const Variables& variables) {
  return Resolver(variables).resolve(value, 0);
}

std::vector<std::string> font_family_list(std::string_view value, const Variables& variables) {
  constexpr size_t MOST_NAMES = 16, LONGEST_NAME = 64;
  std::vector<std::string> families;
  for (const std::string& written : unquoted_names(resolve_vars(value, variables))) {
    // Splitting and joining reduces each run of white space to one space, so " Open   Sans "
    // becomes "Open Sans".
    std::string name = fmt::to_string(fmt::join(text::words(written), " "));
    if (!name.empty() && name.size() <= LONGEST_NAME && families.size() < MOST_NAMES)
      families.push_back(std::move(name));
  }
  return families;
}

std::vector<std::string> collect_imports(std::string_view css) {
  constexpr std::string_view IMPORT = "@import";
  const std::string stripped = strip_comments(css);
  std::vector<std::string> addresses;
  for (size_t at = stripped.find(IMPORT); at != NONE;) {
    const size_t start = at + IMPORT.size();
    // The next statement is looked up first because it marks where this one ends at the latest.
    // Behind the last one `at` is NONE, and substr then takes everything that is left.
    at = stripped.find(IMPORT, start);
    const std::string_view address = imported_address(std::string_view(stripped).substr(start, at - start));
    // Addresses with another scheme and relative ones are dropped.
    if (address.starts_with("https://")) addresses.emplace_back(address);
  }
  return addresses;
}

// Expects the position right behind the opening bracket, hence a depth of 1 at the start. For
// "var(--a, (b))" and 4 the result is 12, as the inner pair is skipped; NONE means that the
// bracket is never closed.
size_t find_closing_paren(std::string_view text, size_t behind_opening) {
  for (size_t at = behind_opening, depth = 1; at < text.size(); ++at) {
    if (text[at] == '(') ++depth;
    if (text[at] == ')' && --depth == 0) return at;
  }
  return NONE;
}

}
