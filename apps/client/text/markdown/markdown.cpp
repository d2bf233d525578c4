/*
 * Cuts a message into blocks: code between fences, and the lines around it. parse() first notes
 * the last spoiler bars of the message, then goes from fence to fence, and add_lines gives each
 * line its kind, its place in a list and its spans. One Spoilers object goes through the whole
 * message, so the parts must be handled in their order. The spans of a line are left to
 * parse_inline.
 */
#include "text/markdown/markdown.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "text/markdown/inline.h"
#include "text/markdown/without_spoilers.h"

namespace markdown {
namespace {

constexpr std::string_view FENCE = "```";
constexpr size_t LONGEST_LANGUAGE = 19;

struct Marker {
  std::string_view text;
  LineKind kind;
  uint8_t level = 0;
};
// The space belongs to the marker, so "#tag" is no heading. No marker is the start of another, so
// their order doesn't matter.
constexpr Marker MARKERS[] = {
    {"### ", LineKind::Heading, 3}, {"## ", LineKind::Heading, 2}, {"# ", LineKind::Heading, 1},
    {"-# ", LineKind::Subtext},     {"> ", LineKind::Quote},
};

// Leaves the text alone if the prefix is missing, so several calls can be joined with "||".
bool take(std::string_view& text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

// "12. " with up to nine digits.
std::optional<uint32_t> take_number(std::string_view& text) {
  const size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
  // Nine digits fit in 32 bits, so reading the number can't overflow.
  if (digits == 0 || digits > 9 || !text.substr(digits).starts_with(". ")) return {};
  uint32_t number = 0;
  std::from_chars(text.data(), text.data() + digits, number);
  text.remove_prefix(digits + 2);
  return number;
}

// The kind of a line by its marker, which is removed from the text.
Line take_marker(std::string_view& text) {
  for (const Marker& marker : MARKERS)
    if (take(text, marker.text)) return {.kind = marker.kind, .level = marker.level};
  // A quote without text may lack the space behind its marker.
  if (text == ">") {
    text = {};
    return {.kind = LineKind::Quote};
  }

  const size_t spaces = std::min(text.find_first_not_of(' '), text.size());
  // Two spaces make a level: 0 or 1 give 0, 2 or 3 give 1, and more give 2, the last index of
  // ListRuns.
  const auto level = uint8_t(std::min<size_t>(spaces / 2, 2));
  // The spaces are cut from a copy, so a line that is no list item keeps them.
  std::string_view item = text.substr(spaces);
  if (take(item, "- ") || take(item, "* ")) {
    text = item;
    return {.kind = LineKind::Bullet, .level = level, .number = 1};
  }
  if (const auto number = take_number(item)) {
    text = item;
    return {.kind = LineKind::Numbered, .level = level, .number = *number};
  }
  return {};
}

// Items that follow each other have the kind of the first one, and are numbered from its number on.
class ListRuns {
 public:
  void place(Line& line) {
    if (line.kind != LineKind::Bullet && line.kind != LineKind::Numbered) {
      runs_ = {};
      return;
    }
    // An item ends the lists that are deeper than itself, so the next nested list starts anew.
    std::fill(runs_.begin() + line.level + 1, runs_.end(), std::nullopt);
    auto& run = runs_[line.level];
    // "3. a", "- b", "7. c" on one level become the numbers 3, 4 and 5.
    if (!run) run = Run{line.kind, line.number};
    line.kind = run->kind;
    line.number = run->next++;
  }

 private:
  struct Run {
    LineKind kind;
    uint32_t next;
  };
  std::array<std::optional<Run>, 3> runs_;  // by level
};

void add_lines(std::string_view text, std::vector<Block>& blocks, Spoilers& spoilers) {
  take(text, "\n");  // removes the line break after a fence, and the one before the next
  if (text.ends_with('\n')) text.remove_suffix(1);
  if (text.empty()) return;

  // A new object for each stretch of text, so a code block also ends a list.
  ListRuns runs;
  while (true) {
    const size_t end = text.find('\n');
    std::string_view content = text.substr(0, end);
    Line line = take_marker(content);
    runs.place(line);
    line.spans = parse_inline(content, spoilers);
    // Bars that only open or close a spoiler leave no spans, and their line isn't shown. A line
    // that was empty from the start is kept.
    const bool has_only_bars = line.spans.empty() && !content.empty();
    if (!has_only_bars) blocks.emplace_back(std::move(line));
    if (end == text.npos) return;
    text.remove_prefix(end + 1);
  }
}

// Removes a terminal's colour codes: ESC, then "[1;31m".
std::string without_colours(std::string code) {
  for (size_t at = 0; (at = code.find("\x1b[", at)) != code.npos;) {
    // The search may reach the end of the code; the check of `end` below covers that, and an
    // unfinished sequence stays. After a removal `at` doesn't move, because the next sequence may
    // now begin there.
    const size_t end = code.find_first_not_of("0123456789;", at + 2);
    if (end < code.size() && code[end] == 'm')
      code.erase(at, end + 1 - at);
    else
      ++at;
  }
  return code;
}

CodeBlock code_block(std::string_view content, std::optional<uint64_t> spoiler) {
  std::string_view language;
  const size_t first = content.find('\n');
  // "cpp" and a line break give the language. Without a line break, with a space or with more than
  // 19 bytes, the first line is code.
  if (first != content.npos && first > 0 && first <= LONGEST_LANGUAGE && !content.substr(0, first).contains(' ')) {
    language = content.substr(0, first);
    content.remove_prefix(first + 1);
  }
  while (take(content, "\n"));
  while (content.ends_with('\n')) content.remove_suffix(1);
  return {std::string(language), without_colours(std::string(content)), spoiler};
}

}

std::vector<Block> parse(std::string_view content) {
  std::vector<Block> blocks;
  Spoilers spoilers;
  for (size_t at = 0; (at = find_spoiler_bars(content, at)) != content.npos; at += 2)
    spoilers.last_bars = content.data() + at;
  while (true) {
    const size_t open = content.find(FENCE);
    const size_t close = open == content.npos ? open : content.find(FENCE, open + FENCE.size());
    // A fence without a partner is ordinary text and goes to add_lines with the rest.
    if (close == content.npos) break;
    // Must run before code_block, because it updates spoilers.open, which tells whether the code
    // is inside a spoiler.
    add_lines(content.substr(0, open), blocks, spoilers);
    blocks.emplace_back(code_block(content.substr(open + FENCE.size(), close - open - FENCE.size()), spoilers.open));
    content.remove_prefix(close + FENCE.size());
  }
  add_lines(content, blocks, spoilers);
  return blocks;
}

}
