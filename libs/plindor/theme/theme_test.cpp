/*
 * Checks the theme reader from single colour values up to whole sheets, mostly through
 * parse_theme_css and its result. Tables of cases pair an input with what it should give, where an
 * empty optional means that no colour is found.
 */
#include <doctest/doctest.h>
#include <fmt/format.h>

#include "plindor/theme/css_reader.h"
#include "plindor/theme/theme.h"

using namespace plindor::theme;
using Names = std::vector<std::string>;

TEST_CASE("theme: the forms of a colour") {
  // Channels above 255 are clamped, and hues wrap around: 583 is 223, and -120 is 240, blue. In
  // calc(), 30% - 10px is 20%, so 51 of 255. A division by zero isn't carried out, and its numbers
  // 1 and 0 then count as channels before the 9.
  const std::pair<const char*, std::optional<Rgba>> cases[] = {
      {"#abc", Rgba{170, 187, 204}},
      {"#1a2b3c4D", Rgba{26, 43, 60, 77}},
      {"#12345", {}},
      {"#ggg", {}},
      {" WHITE ", Rgba{255, 255, 255}},
      {"transparent", Rgba{0, 0, 0, 0}},
      {"red", {}},
      {"rgb (255,0,0)", {}},
      {")rgb(", {}},
      {"rgb(255, 0)", {}},
      {"rgb(255 0 300 / 50%)", Rgba{255, 0, 255, 128}},
      {"RGBA(50%, 0, 0)", Rgba{127, 0, 0}},
      {"hsl(120deg, 100%, 50%)", Rgba{0, 255, 0}},
      {"hsl(-120, 100, 50)", Rgba{0, 0, 255}},
      {"hsla(583, 50%, 40%, .5)", Rgba{51, 80, 153, 128}},
      {"hsl(0, 0%, 50%)", Rgba{128, 128, 128}},
      {"hsl(nan, 0%, 50%)", {}},
      {"rgb(calc(255 / 2), calc(2px + 3 * (1 - -1)), calc(30% - 10px))", Rgba{128, 8, 51}},
      {"rgb(calc(1 / 0) 9)", Rgba{1, 0, 9}},
  };
  for (const auto& [value, colour] : cases) CHECK_MESSAGE(parse_color(value) == colour, std::string(value));
}

TEST_CASE("theme: which blocks give a slot its colour") {
  const std::pair<const char*, std::optional<uint8_t>> cases[] = {
      {":root { --text-link: #100 } HTML { --text-link: #200 !important }", 0x22},
      {".theme-light { --text-link: #100 }", {}},
      {".theme-dark, .theme-light { --text-link: #100 }", 0x11},
      {"* { --text-link: #100 }", {}},
      {"@media (min-width: 1px) { :root { --text-link: #100 } }", 0x11},
      {":root { --text-link: #100; .x { color: blue } }", {}},
      {":root { --text-link: #1/**/00 } /*/ :root { --text-link: #200 }", 0x11},
      {":root { --text-link: var(--b, var(--c, rgb(1, 2, 3))) }", 1},
      {":root { --text-link: var(--b, var(--c, #100)); --c: #400 }", 0x44},
      {":root { --text-link: var(--a); --a: var(--b); --b: var(--a, #100) }", {}},
  };
  for (const auto& [css, red] : cases) {
    const auto applied = parse_theme_css(css).applied;
    CHECK_MESSAGE((applied.empty() ? std::nullopt : std::optional(applied[0].colour.red)) == red, std::string(css));
  }
}

TEST_CASE("theme: a value that is no colour is told, and the slot's next name is tried") {
  // --x is set but resolves to a word that is no colour, so bg_primary falls back to #222. The
  // last variable fills two slots.
  const ParsedTheme theme = parse_theme_css(":root { --background-primary: var(--x); --x: red; "
                                            "--background-base-lower: #222; --background-base-lowest: #111 }");
  Names filled;
  for (const AppliedSlot& applied : theme.applied) filled.emplace_back(applied.slot->key);
  CHECK(filled == Names{"bg_primary", "bg_secondary", "bg_tertiary"});
  CHECK(theme.warnings == Names{"--background-primary: couldn't read \"var(--x)\" as a color"});
  CHECK(theme.variable_count == 4);
}

TEST_CASE("theme: a sheet that multiplies a huge value costs neither time nor memory") {
  std::string css = fmt::format(":root {{ --text-link: var(--v1); --v9: {};", std::string(2 << 20, 'x'));
  // Each of the eight levels names the next one four times, so full replacement would make 4^8 =
  // 65536 copies of 2 MiB, or 128 GiB.
  for (int level = 1; level < 9; ++level)
    css += fmt::format("--v{0}: var(--v{1})var(--v{1})var(--v{1})var(--v{1});", level, level + 1);
  const ParsedTheme theme = parse_theme_css(css + "--text-muted: url(" + std::string(1 << 20, 'y') + ") }");
  CHECK(theme.applied.empty());
  REQUIRE(theme.warnings.size() == 2);
  // The slot for --text-muted comes before the one for --text-link, so this is the warning about
  // the 1 MiB url, cut to 200 quoted bytes.
  CHECK(theme.warnings[0].size() < 300);
}

TEST_CASE("theme: fonts come from the universal block first, code fonts from their variable") {
  // "div > *" counts as universal and beats --font-primary. A comma within quotes doesn't split a
  // name, and the empty entry is dropped.
  const ParsedTheme theme = parse_theme_css(
      R"(:root { --font-primary: Arial; --font-code: var(--f), monospace; --f: "a, b" } div > * { Font-Family: "gg sans", 'Noto  Sans',, serif })");
  CHECK(theme.ui_fonts == Names{"gg sans", "Noto Sans", "serif"});
  CHECK(theme.code_fonts == Names{"a, b", "monospace"});
  CHECK(parse_theme_css("body { font-family: A; --font-display: B }").ui_fonts == Names{"B"});
}

TEST_CASE("theme: only https imports are listed") {
  // The text ends with an import whose quote is never closed, which must add nothing.
  CHECK(collect_imports(R"(@import url("https://a/1.css"); @import 'https://a/2 b.css'; @import url(http://a/3.css);
      /* @import "https://a/4.css"; */ @import url( https://a/5.css); @import ")") ==
        Names{"https://a/1.css", "https://a/2 b.css", "https://a/5.css"});
}
