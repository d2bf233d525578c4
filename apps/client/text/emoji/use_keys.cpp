/*
 * Collects the keys of the emoji in a message, for the list of frequently used ones. The text is
 * decoded into code points and walked once: a "<" may open a custom emoji, whose id becomes the
 * key, and other places are measured as emoji clusters and named by usage_key. Whatever is neither
 * is stepped over.
 */
#include <algorithm>

#include "base/text/utf8.h"
#include "discord/model/snowflake.h"
#include "drawcore/text/emoji_cluster.h"
#include "text/emoji/emoji.h"

namespace emoji {
namespace {

std::string to_utf8(std::u32string_view characters) {
  std::string text;
  for (const char32_t c : characters) text::append_utf8(text, c);
  return text;
}

// "<:name:id>" or "<a:name:id>": the id as written.
std::optional<std::string> custom_emoji_id(std::u32string_view token) {
  // With neither prefix the start is npos, from which the search below finds nothing, so the token
  // is refused. In "a:dance:43" the search starts at 2 and finds the colon at 7.
  const size_t name = token.starts_with(U"a:") ? 2 : token.starts_with(U':') ? 1 : token.npos;
  const size_t colon = token.find(U':', name);
  if (colon == token.npos) return {};
  const std::u32string_view id = token.substr(colon + 1);
  if (id.find_first_not_of(U"+0123456789") != id.npos) return {};
  std::string text = to_utf8(id);
  return discord::model::id_from(text) ? std::optional(std::move(text)) : std::nullopt;
}

}

std::vector<std::string> emoji_use_keys(std::string_view message) {
  std::u32string characters;
  while (!message.empty()) characters += text::take_character(message);

  std::vector<std::string> keys;
  // Keeps the order of first use; a missing key or a repeated one changes nothing.
  const auto add = [&](std::optional<std::string> key) {
    if (key && std::ranges::find(keys, *key) == keys.end()) keys.push_back(std::move(*key));
  };
  size_t token_end = 0;
  for (size_t at = 0; at < characters.size();) {
    if (characters[at] == U'<') {
      // The next ">" is looked up again only once the walk has passed the last one. If there is
      // none, npos stays above any position, so a long run of "<" doesn't search the rest each
      // time.
      if (token_end <= at) token_end = characters.find(U'>', at + 1);
      const auto id = token_end == characters.npos
                          ? std::nullopt
                          : custom_emoji_id(std::u32string_view(characters).substr(at + 1, token_end - at - 1));
      if (id) {
        add(id);
        at = token_end + 1;
        continue;
      }
    }
    // A "<" that opened no valid token also comes here, so emoji inside a malformed token still
    // count.
    const size_t length = drawcore::text::emoji_cluster_len(characters, at).value_or(0);
    if (length) add(usage_key(to_utf8(std::u32string_view(characters).substr(at, length))));
    // Moves on by at least one character, or the loop would never end on plain text.
    at += std::max<size_t>(length, 1);
  }
  return keys;
}

}
