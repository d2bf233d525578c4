/*
 * Turns a stylesheet into palette colours and font lists by a fixed table: a slot names the custom
 * properties that can supply its colour, and the first that is set and reads as a colour fills it.
 * Parsing strips the comments, reads the sheet, picks the fonts, then goes through the slots to
 * collect colours and warnings. The sheet points into the stripped text, but the result holds only
 * copies and pointers into the static table, so it can outlive both.
 */
#include "plindor/theme/theme.h"

#include <fmt/format.h>

#include "base/text/utf8.h"
#include "plindor/theme/css_reader.h"

namespace plindor::theme {
namespace {

// The order of the rows is the order of `applied` and of the warnings. Rows may share a name:
// --background-base-lowest alone fills both bg_secondary and bg_tertiary.
constexpr PaletteSlot PALETTE_SLOTS[] = {
    {"bg_primary", "Chat background", {"--background-primary", "--background-base-lower", "--bg-base-primary"}},
    {"bg_secondary", "Channel list", {"--background-secondary", "--background-base-lowest", "--bg-base-secondary"}},
    {"bg_secondary_alt", "User panel", {"--background-secondary-alt", "--bg-base-tertiary"}},
    {"bg_tertiary", "Server list", {"--background-tertiary", "--background-base-lowest", "--bg-base-tertiary"}},
    {"bg_floating", "Menus & popups", {"--background-floating", "--background-surface-high", "--bg-surface-overlay"}},
    {"bg_hover", "Hovered item", {"--background-modifier-hover", "--bg-mod-faint"}},
    {"bg_selected", "Selected item", {"--background-modifier-selected", "--bg-mod-strong"}},
    {"bg_message_hover", "Hovered message", {"--background-message-hover"}},
    {"bg_mentioned", "Mentioned message", {"--background-mentioned"}},
    {"input_bg", "Message box", {"--channeltextarea-background", "--input-background", "--bg-base-secondary"}},
    {"text_normal", "Text", {"--text-normal", "--text-default"}},
    {"text_muted", "Muted text", {"--text-muted"}},
    {"header_primary", "Headings", {"--header-primary", "--text-strong"}},
    {"header_secondary", "Subheadings", {"--header-secondary", "--text-subtle"}},
    {"interactive_normal", "Channel names", {"--interactive-normal", "--interactive-icon-default"}},
    {"interactive_hover", "Hovered channel", {"--interactive-hover", "--interactive-icon-hover"}},
    {"interactive_active", "Selected channel", {"--interactive-active", "--interactive-icon-active"}},
    {"interactive_muted", "Muted channel", {"--interactive-muted"}},
    {"text_link", "Links", {"--text-link"}},
    {"accent", "Accent", {"--brand-experiment", "--brand-500", "--bg-brand", "--brand-experiment-500"}},
    {"danger", "Danger", {"--status-danger", "--text-danger", "--red-400"}},
};

std::optional<std::string_view> value_of(const ThemeSheet& sheet, std::string_view variable) {
  const auto found = sheet.variables.find(variable);
  if (found == sheet.variables.end()) return std::nullopt;
  return found->second;
}

// The fonts of the first value that is set, even if it names none.
std::vector<std::string> fonts(const ThemeSheet& sheet, std::initializer_list<std::optional<std::string_view>> values) {
  for (const auto& value : values)
    if (value) return font_family_list(*value, sheet.variables);
  return {};
}

// Shortens the value, since it may be a whole embedded picture, and the page shows every warning.
std::string warning(std::string_view variable, std::string_view value) {
  constexpr size_t MOST_QUOTED = 200;
  // A cut after 200 bytes can split a character, so the quote ends before the first broken one:
  // 199 ASCII letters and a two-byte letter give 199 bytes.
  const std::string_view start = value.substr(0, text::first_bad_utf8(value.substr(0, MOST_QUOTED)));
  return fmt::format("{}: couldn't read \"{}{}\" as a color", variable, start, start == value ? "" : "…");
}

void fill(ParsedTheme& theme, const PaletteSlot& slot, const ThemeSheet& sheet) {
  for (const std::string_view variable : slot.vars) {
    const auto value = value_of(sheet, variable);
    if (!value) continue;
    if (const auto colour = parse_color(resolve_vars(*value, sheet.variables)))
      return theme.applied.push_back({&slot, variable, *colour});
    // Quotes the value as it stands in the sheet, before its variables are replaced. The loop then
    // tries the next name, so a slot can end up with both a warning and a colour.
    theme.warnings.push_back(warning(variable, *value));
  }
}

}

std::span<const PaletteSlot> palette_slots() {
  return PALETTE_SLOTS;
}

ParsedTheme parse_theme_css(std::string_view css) {
  // Must live as long as `sheet`, whose views point into it.
  const std::string stripped = strip_comments(css);
  const ThemeSheet sheet = read_sheet(stripped);
  // In order of preference: the root's own font-family counts only if the three before it are
  // unset.
  ParsedTheme theme{.ui_fonts = fonts(sheet, {sheet.universal_font_family, value_of(sheet, "--font-primary"),
                                              value_of(sheet, "--font-display"), sheet.root_font_family}),
                    .code_fonts = fonts(sheet, {value_of(sheet, "--font-code")}),
                    .variable_count = sheet.variables.size()};
  for (const PaletteSlot& slot : PALETTE_SLOTS) fill(theme, slot, sheet);
  return theme;
}

}
