/*
 * Feeds short messages to the parser and compares its blocks as text. Shown turns a block into one
 * compact notation, shown() joins the blocks of a message, and check() runs a table of messages
 * against what they should give. The test of the windows looks at the spans directly, as its
 * messages are long runs of one letter.
 */
#include <span>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "text/markdown/markdown.h"

using namespace markdown;

namespace {

// Shows each block as a line of text: "# 1 [b|Title]", "[plain] [bi|both] <@5>", "code js|x = 1".
struct Shown {
  // The order of the marks is fixed, so equal styles give equal text: bold in spoiler 0 is "s0b|".
  // A plain style adds nothing, not even the bar.
  std::string marks(const Style& style) const {
    std::string marks;
    if (style.spoiler) marks += fmt::format("s{}", *style.spoiler);
    if (style.bold) marks += 'b';
    if (style.italic) marks += 'i';
    if (style.underline) marks += 'u';
    if (style.strike) marks += '~';
    if (style.code) marks += '`';
    return marks.empty() ? marks : marks + "|";
  }
  std::string operator()(const Text& s) const { return fmt::format("[{}{}]", marks(s.style), s.text); }
  std::string operator()(const Link& s) const { return fmt::format("({}{} -> {})", marks(s.style), s.text, s.url); }
  std::string operator()(const UserMention& s) const { return fmt::format("<@{}>", s.id.value); }
  std::string operator()(const ChannelMention& s) const { return fmt::format("<#{}>", s.id.value); }
  std::string operator()(const RoleMention& s) const { return fmt::format("<@&{}>", s.id.value); }
  std::string operator()(const MassMention& s) const { return fmt::format("<{}>", s.text); }
  std::string operator()(const Emoji& s) const { return fmt::format(":{}{}:", marks(s.style), s.text); }
  std::string operator()(const CustomEmoji& s) const {
    return fmt::format("<{}:{}:{}>", s.animated ? "a" : "", s.name, s.id.value);
  }
  std::string operator()(const Timestamp& s) const { return fmt::format("<t:{}:{}>", s.seconds, char(s.style)); }
  std::string operator()(const SlashCommand& s) const { return fmt::format("</{}>", s.name); }
  std::string operator()(const GuildNav& s) const { return fmt::format("<{}>", s.label); }

  std::string operator()(const TokenInSpoiler& s) const {
    return fmt::format("s{}|{}", s.spoiler, std::visit(*this, s.token));
  }

  std::string operator()(const CodeBlock& block) const {
    const std::string cover = block.spoiler ? fmt::format("s{} ", *block.spoiler) : "";
    return fmt::format("{}code {}|{}", cover, block.language, block.code);
  }
  // The number stands before the level: "2. 0 [b]" is item 2 at the outermost level. A paragraph
  // has no mark, so one without spans gives an empty string.
  std::string operator()(const Line& line) const {
    std::string text;
    switch (line.kind) {
    case LineKind::Paragraph:
      break;
    case LineKind::Heading:
      text = fmt::format("# {}", line.level);
      break;
    case LineKind::Quote:
      text = ">";
      break;
    case LineKind::Bullet:
      text = fmt::format("- {}", line.level);
      break;
    case LineKind::Numbered:
      text = fmt::format("{}. {}", line.number, line.level);
      break;
    case LineKind::Subtext:
      text = "-#";
      break;
    }
    for (const Span& span : line.spans) text += (text.empty() ? "" : " ") + std::visit(*this, span);
    return text;
  }
};

// Cuts the line break after the last block; !text.empty() is 0 for a message without blocks, so
// the length can't wrap below zero. Empty paragraphs keep their line, as in "a\n\nb".
std::string shown(std::string_view content) {
  std::string text;
  for (const Block& block : parse(content)) text += std::visit(Shown{}, block) + "\n";
  return text.substr(0, text.size() - !text.empty());
}

struct Case {
  const char *content, *blocks;
};

void check(std::span<const Case> cases) {
  for (const auto& [content, blocks] : cases) {
    INFO(std::string(content));
    CHECK(shown(content) == blocks);
  }
}

}

// The word after the fence is a language only if it has the line to itself and isn't too long: "a
// b" and a name of 20 letters stay in the code. In "ansi" blocks, complete colour sequences vanish
// and broken ones stay.
TEST_CASE("markdown: code blocks") {
  constexpr Case CASES[] = {
      {"```python\nprint(1)\n```", "code python|print(1)"},
      {"```\n\ncode\n\n```", "code |code"},
      {"```a b\nx```", "code |a b\nx"},
      {"```ansi\n\x1b[1;31mred\x1b[0m \x1b[é \x1b[3```", "code ansi|red \x1b[é \x1b[3"},
      {"```abcdefghijklmnopqrst\nx```", "code |abcdefghijklmnopqrst\nx"},
      {"see ```this", "[see ```this]"},
      {"a\n```x```\nb", "[a]\ncode |x\n[b]"},
      {"a\n\n```x```", "[a]\n\ncode |x"},
      {"``````", "code |"},
  };
  check(CASES);
}

// The first item sets the kind and the first number of a list, and later ones count on: "3. a" and
// "- b" give 3 and 4. A nested list counts for itself, and an empty line ends the list.
TEST_CASE("markdown: kinds of lines") {
  constexpr Case CASES[] = {
      {"", ""},
      {"a\n\nb", "[a]\n\n[b]"},
      {"# a\n## b\n### c\n#### d\n###", "# 1 [a]\n# 2 [b]\n# 3 [c]\n[#### d]\n[###]"},
      {"-# small\n> quote\n>\n> # x", "-# [small]\n> [quote]\n>\n> [# x]"},
      {">>> x\n1) x\n  # x", "[>>> x]\n[1) x]\n[  # x]"},
      {"1. a\n1. b\n1. c", "1. 0 [a]\n2. 0 [b]\n3. 0 [c]"},
      {"3. a\n- b", "3. 0 [a]\n4. 0 [b]"},
      {"- a\n  - b\n* c\n        - d", "- 0 [a]\n- 1 [b]\n- 0 [c]\n- 2 [d]"},
      {"1. a\n   1. b\n2. c\n   1. d", "1. 0 [a]\n1. 1 [b]\n2. 0 [c]\n1. 1 [d]"},
      {"1. a\n\n1. b", "1. 0 [a]\n\n1. 0 [b]"},
      {"1234567890. x\n12.", "[1234567890. x]\n[12.]"},
  };
  check(CASES);
}

// Emphasis must close in its own line, but a spoiler may span several, and the parts then share
// its number. Bars in code don't close it. The odd "[`||| c]" is the mark of code, the dividing
// bar and the text "|| c".
TEST_CASE("markdown: emphasis") {
  constexpr Case CASES[] = {
      {"**bold**", "[b|bold]"},
      {"***both***", "[bi|both]"},
      {"**a *b* __c__ ~~d~~**", "[b|a ] [bi|b] [b| ] [bu|c] [b| ] [b~|d]"},
      {"****", "[****]"},
      {"**a", "[**a]"},
      {"**a\nb**", "[**a]\n[b**]"},
      {"snake_case_name", "[snake_case_name]"},
      {"_a_ *b*", "[i|a] [ ] [i|b]"},
      {"||a|| and ||b||", "[s0|a] [ and ] [s1|b]"},
      {"||a||\n||b||", "[s0|a]\n[s1|b]"},
      {"||*a\nb*||\n||c", "[s0|*a]\n[s0|b*]\n[||c]"},
      {"||\n```x || y```\na|| b `|| c`", "s0 code |x || y\n[s0|a] [ b ] [`||| c]"},
      {"5 * 3 * 2, _MG_1.jpg and _a_", "[5 * 3 * 2, _MG_1.jpg and ] [i|a]"},
      {"*snake_case_name*", "[i|snake_case_name]"},
      {"\\*x\\* \\a \\", "[*x* \\a \\]"},
      {"`a*b*` ``c`d`` ````", "[`|a*b*] [ ] [`|c`d] [ ] [`|]"},
      {"**`x`** `", "[b`|x] [ `]"},
      {"||**👍**||", ":s0b|👍:"},
      {R"(_well ¯\_(ツ)_/¯_ a_b)", R"([i|well ¯\_(ツ)_/¯] [ a_b])"},
  };
  check(CASES);
}

// Whatever doesn't fit a token stays text, such as an id of 20 nines, which exceeds 64 bits. A
// timestamp without a style gets 'f'.
TEST_CASE("markdown: tokens in angle brackets") {
  constexpr Case CASES[] = {
      {"<@123><@!123><@&5><#7>", "<@123> <@123> <@&5> <#7>"},
      {"<@abc> <@&x> <> <", "[<@abc> <@&x> <> <]"},
      {"<@99999999999999999999>", "[<@99999999999999999999>]"},
      {"<t:1700000000:R><t:5><t:-5>", "<t:1700000000:R> <t:5:f> <t:-5:f>"},
      {"<t:>", "[<t:>]"},
      {"</ban:99></ban:x>", "</ban> [</ban:x>]"},
      {"<id:guide><id:unknown>", "<Server Guide> [<id:unknown>]"},
      {"<:wave:42><a:dance:43><::44>", "<:wave:42> <a:dance:43> [<::44>]"},
      {"**<https://a.b>**", "(https://a.b -> https://a.b)"},
      {"@everyone @heretic", "<@everyone> [ ] <@here> [tic]"},
  };
  check(CASES);
}

TEST_CASE("markdown: links") {
  constexpr Case CASES[] = {
      {"[ **Docs** ](https://a.b)", "(b|Docs -> https://a.b)"},
      {"*[__x__](http://a)*", "(iu|x -> http://a)"},
      {"[x](ftp://a) [x] (https://a)", "[[x](ftp://a) [x] (] (https://a -> https://a) [)]"},
      {"(https://a.b/c_(d)).", "[(] (https://a.b/c_(d) -> https://a.b/c_(d)) [).]"},
      {"https://a.b/?q=**x**", "(https://a.b/?q=**x -> https://a.b/?q=**x) [**]"},
      {"xhttps://a.b", "[xhttps://a.b]"},
      {"ähttps://a.b", "[ähttps://a.b]"},
  };
  check(CASES);
}

TEST_CASE("markdown: the windows in which ends are looked for") {
  const auto repeated = [](size_t n) { return std::string(n, 'a'); };
  const auto spans = [](const std::string& text) { return std::get<Line>(parse(text).front()).spans; };
  CHECK(std::holds_alternative<CustomEmoji>(spans("<:" + repeated(115) + ":1>").front()));
  CHECK(std::holds_alternative<Text>(spans("<:" + repeated(116) + ":1>").front()));
  CHECK(std::holds_alternative<Link>(spans("[" + repeated(198) + "](https://a)").front()));
  CHECK(std::get<Text>(spans("[" + repeated(199) + "](https://a)").front()).text.starts_with('['));
  CHECK(std::get<Link>(spans("[x](https://" + repeated(491) + ")").front()).text == "x");
  CHECK(std::holds_alternative<Text>(spans("[x](https://" + repeated(492) + ")").front()));
}

// Mentions and custom emoji have no style, so TokenInSpoiler carries the number for them; a link
// keeps it in its own style.
TEST_CASE("markdown: a spoiler takes in the mentions, emoji and links that stand in it") {
  CHECK(shown("||<@1>@here|| <@2>") == "s0|<@1> s0|<@here> [ ] <@2>");
  CHECK(shown("||a|| ||<:wave:42>||") == "[s0|a] [ ] s1|<:wave:42>");
  CHECK(shown("||<https://a.b>||") == "(s0|https://a.b -> https://a.b)");
}
