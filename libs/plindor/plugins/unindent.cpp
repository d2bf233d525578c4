/*
 * Removes the indentation that the lines of a code block share, both on sending and on editing.
 * unindent_code_blocks pairs the fences from left to right and passes each body to unindented;
 * text outside the blocks is copied as it is.
 */
#include <algorithm>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "discord/model/outgoing_message.h"
#include "plindor/plugins/catalogue.h"

namespace plindor::plugins {
namespace {

constexpr std::string_view FENCE = "```";

bool is_blank(std::string_view line) {
  return text::trim(line).empty();
}

size_t indentation(std::string_view line) {
  // A line of nothing but spaces and tabs gives npos, which the minimum turns into its length. A
  // tab counts as one character, like a space.
  return std::min(line.find_first_not_of(" \t"), line.size());
}

std::string unindented(std::string_view body) {
  auto lines = text::split(body, '\n');
  // Starts at an upper bound that no line can exceed. Blank lines don't lower it, or one empty
  // line would make it 0.
  size_t shared = body.size();
  for (const std::string_view line : lines)
    if (!is_blank(line)) shared = std::min(shared, indentation(line));
  // A blank line may be shorter than `shared`, and removing more than it has would be undefined,
  // so it loses its own indentation instead. Lines indented by 4 and 6 keep 0 and 2.
  for (std::string_view& line : lines) line.remove_prefix(is_blank(line) ? indentation(line) : shared);
  return fmt::to_string(fmt::join(lines, "\n"));
}

std::string unindent_code_blocks(std::string_view text) {
  std::string result;
  for (size_t open, close;
       (open = text.find(FENCE)) != text.npos && (close = text.find(FENCE, open + FENCE.size())) != text.npos;) {
    // The first line of a code block names the language, so it is skipped.
    const size_t line_end = text.find('\n', open), body = line_end < close ? line_end + 1 : open + FENCE.size();
    // In "```cpp\n  a\n```" the body starts at 7, behind the newline. A block on a single line has
    // none before its closing fence, so there the body starts right behind the opening one.
    result.append(text.substr(0, body)).append(unindented(text.substr(body, close - body))).append(FENCE);
    text.remove_prefix(close + FENCE.size());
  }
  return result.append(text);
}

bool unindent_message(const PluginContext&, OutgoingMessage& message) {
  message.content = unindent_code_blocks(message.content);
  return true;
}

bool unindent_edit(const PluginContext&, Snowflake, std::string& text) {
  text = unindent_code_blocks(text);
  return true;
}

}

constinit const Plugin UNINDENT{
    .info = {"Unindent", "Removes the indentation every line of a code block shares when you send or edit it."},
    .before_send = unindent_message,
    .before_edit = unindent_edit,
};

}
