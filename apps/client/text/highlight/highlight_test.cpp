/*
 * Tests the highlighter through highlight_code alone. The first case writes the tokens of short
 * samples out as text and compares them with expected strings. The second joins awkward pieces at
 * random and checks only the order and bounds of the spans, in many languages.
 */
#include <string>

#include <doctest/doctest.h>

#include "text/highlight/highlight.h"

using namespace highlight;

namespace {

// Indexed by the value of TokenKind, so the order must follow the enum. The first is empty because
// the kinds start at 1.
constexpr const char* NAMES[] = {"",     "keyword", "type",   "builtin", "function", "literal",  "key",
                                 "meta", "number",  "string", "comment", "tag",      "inserted", "deleted"};

// Writes "int a" in C++ as "type(int)". Plain text is left out, so a comparison also fails when
// something is coloured that should not be.
std::string tokens(std::string_view language, std::string_view code) {
  std::string text;
  for (const Span& span : highlight_code(language, code))
    text.append(text.empty() ? "" : " ")
        .append(NAMES[size_t(span.kind)])
        .append("(")
        .append(code.substr(span.start, span.end - span.start))
        .append(")");
  return text;
}

}

TEST_CASE("highlight: the tokens of each family of languages") {
  struct Case {
    const char *language, *code, *tokens;
  };
  // The blanks and capitals of " CPP " check that a name is tidied before it is looked up. The
  // last two rows expect no tokens for an unknown or empty name.
  constexpr Case CASES[] = {
      {" CPP ", "  #include <x>\nint a = 0x1F; // c", "meta(#include <x>) type(int) number(0x1F) comment(// c)"},
      {"c", "x # y \"a\\\"b\" 'c\n/* open", "string(\"a\\\"b\") string('c) comment(/* open)"},
      {"java", "@Override foo (1..2, 1e-5)", "meta(@Override) function(foo) number(1) number(.2) number(1e) number(5)"},
      {"cpp", "foo\n(x) struct Bar {", "keyword(struct) function(Bar)"},
      {"rust", "fn f<'a>(c: &'a str) { println!(\"x\") != 'b' }",
       "keyword(fn) function(f) type(str) builtin(println!) string(\"x\") string('b')"},
      {"rs", "#[a(b[c])] #![x\nassert != 1", "meta(#[a(b[c])]) meta(#![x) number(1)"},
      {"ts", "const a = `x\n${y}`; f(null)", "keyword(const) string(`x\n${y}`) function(f) literal(null)"},
      {"py", "def f(): \"\"\"a\n\"b\"\"\"\n@x.y\nNone",
       "keyword(def) function(f) string(\"\"\"a\n\"b\"\"\") meta(@x.y) literal(None)"},
      {"sh", "echo ${HOME}/$x # done", "builtin(echo) literal(${HOME}) literal($x) comment(# done)"},
      {"lua", "local x --[[ a\nb ]] nil", "keyword(local) comment(--[[ a\nb ]]) literal(nil)"},
      {"sql", "SELECT a FROM b -- c", "keyword(SELECT) keyword(FROM) comment(-- c)"},
      {"yaml", "a-b: yes\n- c: 1", "key(a-b) literal(yes) key(c) number(1)"},
      {"ini", "[main]\nsize = 12 ; pt", "tag([main]) key(size) number(12) comment(; pt)"},
      {"css", "a {\n  color: #fff;\n}\nb { color: red }", "key(color)"},
      {"json", "{\"a\" : 'b', \"c\": \"d\"}", "key(\"a\") key(\"c\") string(\"d\")"},
      {"diff", "+++ b/x\n@@ -1 @@\n++ y\n--\n z", "meta(+++ b/x) meta(@@ -1 @@) inserted(++ y) deleted(--)"},
      {"html", "<!-- c --><a href=\"x\" b>t</a>", "comment(<!-- c -->) tag(a) key(href) string(\"x\") key(b) tag(a)"},
      {"brainfork", "int", ""},
      {"", "int", ""},
  };
  for (const auto& [language, code, expected] : CASES) {
    CAPTURE(code);
    // CHECK goes on to the next case after a failure, and the captured code tells which one
    // failed.
    CHECK(tokens(language, code) == expected);
  }
}

TEST_CASE("highlight: any bytes give ordered spans within the code") {
  constexpr const char* LANGUAGES[] = {"c",   "rust", "js",  "py",   "sh",   "lua", "sql",
                                       "yml", "ini",  "css", "json", "diff", "html"};
  constexpr std::string_view PIECES[] = {"\"", "'", "`", "\\", "/*", "--[[", "#[", "${", "<",
                                         "ä",  "a", "1", ".",  "\n", "@",    "=",  "[",  "<!--"};
  // A fixed seed and unsigned arithmetic, which wraps, give the same blocks in each run, so a
  // failure can be repeated.
  uint32_t random = 7;
  for (int round = 0; round < 400; ++round) {
    std::string code;
    // The division drops the low 16 bits, which repeat after short periods in a generator of this
    // kind.
    for (int i = 0; i < 12; ++i) code += PIECES[(random = random * 1664525 + 1013904223) / 65536 % std::size(PIECES)];
    for (const char* language : LANGUAGES) {
      size_t last = 0;
      for (const Span& span : highlight_code(language, code)) {
        // Equality is allowed, as two tokens may touch without a gap.
        REQUIRE(last <= span.start);
        REQUIRE(span.start < span.end);
        REQUIRE(span.end <= code.size());
        last = span.end;
      }
    }
  }
}
