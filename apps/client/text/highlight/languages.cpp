/*
 * Holds the word lists and switches for families of languages, and finds the highlighter for a
 * language's name. A name is sought in FAMILIES, whose rows hold plain function pointers:
 * diff_lines and markup have scanners of their own, and the other rows use scan_as to bind a
 * Language table to the shared scan. Words in the lists are matched whole and are separated by one
 * space, also where a string goes on in the next line of source.
 */
#include "text/highlight/languages.h"

#include <algorithm>

namespace highlight {
namespace {

// One table serves many languages, so a word reserved in just one of them, such as "defer", is
// coloured in all. The scanner tries keywords, literals, types and builtins in that order:
// "object" is both a keyword and a type here, and comes out as a keyword.
constexpr Language C_FAMILY{
    .keywords = "auto break case catch class const constexpr continue default delete do else enum explicit extern for "
                "friend goto if inline namespace new operator private protected public return sizeof static struct "
                "switch template this throw try typedef typename union using virtual volatile while override final "
                "import package extends implements interface abstract synchronized throws instanceof var val fun when "
                "is in out object companion base readonly ref foreach get set async await lock params go func chan "
                "defer select range fallthrough map type",
    .literals = "true false null nullptr NULL nil iota",
    .types = "int long short char float double void bool unsigned signed size_t uint8_t uint16_t uint32_t uint64_t "
             "int8_t int16_t int32_t int64_t string String boolean byte decimal object dynamic Integer Object Int "
             "Unit Any List error rune uint uint8 uint32 uint64 int8 int32 int64 float32 float64 std",
    .builtins = "printf scanf malloc free cout cin endl System Console println fmt make len append cap panic",
    .declarators = "class struct interface enum func fun namespace",
    .line_comments = {"//"},
    .block_comment = {"/*", "*/"},
    .quotes = "\"'`",
    .calls = true,
    .preprocessor = true,
    .decorators = true,
};

// The quotes stay at the default pair. With attributes_and_macros the scanner also tells a
// lifetime from a character and lets a double-quoted string run over lines.
constexpr Language RUST{
    .keywords = "as async await break const continue crate dyn else enum extern fn for if impl in let loop match mod "
                "move mut pub ref return self static struct super trait type union unsafe use where while yield",
    .literals = "true false",
    .types = "i8 i16 i32 i64 i128 isize u8 u16 u32 u64 u128 usize f32 f64 str char bool Box Option Result String "
             "Vec Self",
    .builtins = "Copy Send Sized Sync Drop Fn FnMut FnOnce ToOwned Clone Debug PartialEq PartialOrd Eq Ord AsRef "
                "AsMut Into From Default Iterator Extend IntoIterator DoubleEndedIterator ExactSizeIterator "
                "SliceConcatExt ToString Some None Ok Err drop",
    .declarators = "fn struct enum trait type union mod",
    .line_comments = {"//"},
    .block_comment = {"/*", "*/"},
    .calls = true,
    .attributes_and_macros = true,
};

// Words such as "function" are listed twice: as a keyword for their own colour, and as a
// declarator so that the name after them is marked.
constexpr Language SCRIPT{
    .keywords = "as async await break case catch class const continue debugger default delete do else export extends "
                "finally for from function get if import in instanceof let new of return set static super switch this "
                "throw try typeof var void while with yield interface type enum implements private public protected "
                "readonly declare namespace abstract keyof",
    .literals = "true false null undefined NaN Infinity",
    .types = "string number boolean any unknown never object symbol bigint",
    .builtins = "Object Array String Number Boolean Function Symbol Map Set WeakMap WeakSet Promise JSON Math Date "
                "RegExp Error TypeError console window document require module exports process globalThis setTimeout "
                "setInterval clearTimeout clearInterval parseInt parseFloat fetch",
    .declarators = "function class interface enum type",
    .line_comments = {"//"},
    .block_comment = {"/*", "*/"},
    .quotes = "\"'`",
    .calls = true,
    .decorators = true,
};

// Without calls, a name is a function only after "def" or "class": in "foo(1)" foo stays plain.
// Triple quotes need no switch, since the scanner tries them for the default quotes anyway.
constexpr Language PYTHON{
    .keywords = "and as assert async await break class continue def del elif else except finally for from global if "
                "import in is lambda nonlocal not or pass raise return try while with yield match case self cls",
    .literals = "True False None",
    .builtins = "print len range open str int float list dict set tuple bool type isinstance super enumerate zip map "
                "filter sorted sum min max abs input repr round any all iter next object Exception",
    .declarators = "def class",
    .line_comments = {"#"},
    .decorators = true,
};

// A variable inside quotes gets no colour of its own, because the scanner takes the string as one
// token.
constexpr Language SHELL{
    .keywords = "if then else elif fi for while do done case esac in function return export local until select",
    .literals = "true false",
    .builtins = "echo cd ls cat grep sed awk rm cp mv mkdir sudo apt npm pip cargo git curl chmod source exit read "
                "printf set unset",
    .line_comments = {"#"},
    .dollar_variables = true,
};

// Both comment openers begin with "--". The scanner tries the block comment first, or "--[[" would
// end with its line.
constexpr Language LUA{
    .keywords = "and break do else elseif end for function goto if in local not or repeat return then until while",
    .literals = "true false nil",
    .builtins = "print pairs ipairs type tostring tonumber require table string math game workspace script Instance "
                "Vector3 CFrame wait task pcall error setmetatable getmetatable select next",
    .declarators = "function",
    .line_comments = {"--"},
    .block_comment = {"--[[", "]]"},
    .calls = true,
};

// With any_case the scanner lowers a word before it looks it up, so the lists must be in lower
// case: SELECT is found as "select".
constexpr Language SQL{
    .keywords = "select from where insert into values update set delete create table drop alter add join left right "
                "inner outer on as and or not null is in like order by group having limit offset distinct primary key "
                "foreign references index union all case when then else end exists default",
    .literals = "true false",
    .types = "int integer bigint text varchar char boolean date timestamp real float decimal serial blob",
    .line_comments = {"--"},
    .block_comment = {"/*", "*/"},
    .any_case = true,
};

// With keys a word may contain "-", and it is a key if it is the first token of its line and ":"
// follows. "a-b: yes" gives the key a-b and the literal yes.
constexpr Language YAML{
    .literals = "true false null yes no on off",
    .line_comments = {"#"},
    .keys = true,
};

// With sections a line that starts with "[" is one token, and "=" marks a key as ":" does.
constexpr Language SETTINGS{
    .literals = "true false",
    .line_comments = {"#", ";"},
    .keys = true,
    .sections = true,
};

// "font-face" works as one word because keys allows the "-". The signs in "@media" and
// "!important" are not part of a word, so the lists go without them. In "b { color: red }" color
// is no key, since b is the first token of the line.
constexpr Language STYLE_SHEET{
    .keywords = "important media import keyframes from to font-face supports",
    .line_comments = {"//"},
    .block_comment = {"/*", "*/"},
    .keys = true,
};

// Just the double quote opens a string. With keys, a string is a key if ":" follows it, wherever
// it stands in the line, so {"a": "b"} gives a key and then a string.
constexpr Language JSON{
    .literals = "true false null",
    .line_comments = {"//"},
    .quotes = "\"",
    .keys = true,
};

// A Highlighter is a plain function pointer and can't carry a table with it, so each table gets
// its own function. A reference as template argument needs an object with static storage, which
// these tables have.
template <const Language& language> std::vector<Span> scan_as(std::string_view code) {
  return scan(language, code);
}

struct Family {
  std::string_view names;
  Highlighter highlighter;
};
// The first row with the name wins, so a name should stand in one row only. The match is exact,
// hence lower case throughout.
constexpr Family FAMILIES[] = {
    {"diff patch", diff_lines},
    {"html xml svg vue xhtml", markup},
    {"c h cc cpp c++ hpp cxx cs c# csharp java kt kotlin go golang php ino arduino dart glsl hlsl swift scala",
     scan_as<C_FAMILY>},
    {"rs rust", scan_as<RUST>},
    {"js ts jsx tsx mjs cjs node javascript typescript", scan_as<SCRIPT>},
    {"py py3 gyp python python3", scan_as<PYTHON>},
    {"sh bash zsh shell console ps1 pwsh powershell bat cmd", scan_as<SHELL>},
    {"lua luau", scan_as<LUA>},
    {"sql mysql pgsql sqlite postgres", scan_as<SQL>},
    {"yml yaml", scan_as<YAML>},
    {"ini cfg env conf toml properties", scan_as<SETTINGS>},
    {"css scss sass less", scan_as<STYLE_SHEET>},
    {"json jsonc", scan_as<JSON>},
};

}

Highlighter highlighter_for(std::string_view language) {
  // A row's names are one string, so without the test for a space "c h" would match two neighbours
  // as if they were one name.
  if (language.empty() || language.contains(' ')) return nullptr;
  const auto family = std::ranges::find_if(FAMILIES, [&](const Family& f) { return has_word(f.names, language); });
  return family == std::end(FAMILIES) ? nullptr : family->highlighter;
}

}
