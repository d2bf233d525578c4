/*
 * Turns the markup in a message's text into plain text. The text is first masked for invite codes
 * if the preferences ask for it, then scanned for "<…>" tokens, and each token is tried as a
 * mention, a time and an emoji in turn. A token that is none of these stays as written. Users are
 * looked up in the store first and then in the message's own list, so the message is passed along
 * the whole path.
 */
#include "app/messages/mention_names.h"

#include <algorithm>

#include "base/text/directions.h"
#include "local/prefs/applied.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/users.h"
#include "text/format/time_texts.h"
#include "text/i18n.h"

namespace app {
namespace {

// Each entry ends in the slash right before the code, so the end of a match is where the code
// starts.
constexpr std::string_view INVITE_LINKS[] = {"discord.gg/", "discord.com/invite/", "discordapp.com/invite/"};

// The time in "t:1798600000:R"; empty: it is none.
std::string time_text(std::string_view token) {
  if (!token.starts_with("t:")) return "";
  // Without a second colon, end is the token's size and the style falls back to "f".
  const size_t end = std::min(token.find(':', 2), token.size());
  const auto seconds = discord::model::id_from(token.substr(2, end - 2));
  const char32_t style = end + 1 < token.size() ? char32_t(token[end + 1]) : U'f';
  return seconds ? format::timestamp_tag(int64_t(seconds->value), style) : "";
}

// What to show for "<…>"; empty: it stays as it is.
std::string plain_token(const store::Store& store, const Message& message, std::string_view token) {
  if (std::string mention = mention_to_plain_text(store, message, token); !mention.empty()) return mention;
  if (std::string time = time_text(token); !time.empty()) return time;
  while (token.starts_with('a')) token.remove_prefix(1);
  const size_t colon = token.find(':', 1);
  // For "a:wave:123" the loop above leaves ":wave:123", colon is 5 and the result is ":wave:". The
  // npos test must precede the id test, as npos + 1 would wrap to 0.
  if (!token.starts_with(':') || colon == token.npos || !discord::model::id_from(token.substr(colon + 1))) return "";
  return std::string(token.substr(0, colon + 1));
}

}

// The result may point into message.mentions, so it must not outlive the message or a change to
// that list. Null means that neither source knows the id.
const User* mentioned_user(const store::Store& store, const Message& message, Snowflake id) {
  if (const User* known = store::user(store, id)) return known;
  // The message names the people it mentions as they were when it was written.
  const auto mentioned = std::ranges::find(message.mentions, id, &User::id);
  return mentioned == message.mentions.end() ? nullptr : &*mentioned;
}

std::string mention_display_name(const store::Store& store, const Message& message, Snowflake id) {
  const User* user = mentioned_user(store, message, id);
  if (!user) return std::string(i18n::translate("unknown-user"));
  return std::string(store::name_in(store, store::guild_of(store, message), message.channel_id, *user));
}

std::string role_mention(const store::Store& store, const Message& message, Snowflake role) {
  const std::string_view name = store::role_name(store, store::guild_of(store, message), role);
  return "@" + std::string(name.empty() ? i18n::translate("deleted-role") : name);
}

std::string mention_to_plain_text(const store::Store& store, const Message& message, std::string_view token) {
  const auto id_after = [&](size_t prefix) { return discord::model::id_from(token.substr(prefix)); };
  // Must be tested before the plain "@", which would take "&" as part of the user's id.
  if (token.starts_with("@&")) {
    const auto role = id_after(2);
    return role ? role_mention(store, message, *role) : "";
  }
  if (token.starts_with('@')) {
    const auto user = id_after(token.starts_with("@!") ? 2 : 1);
    return user ? "@" + mention_display_name(store, message, *user) : "";
  }
  const auto channel = token.starts_with('#') ? id_after(1) : std::nullopt;
  return channel ? "#" + std::string(store::channel_name(store, *channel)) : "";
}

std::string shown_text(std::string_view text) {
  if (!prefs::applied().hides_invites()) return std::string(text);
  constexpr std::string_view CODE = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-";
  std::string masked;
  while (true) {
    size_t code = text.npos;
    // Finds the earliest end of a link, since several kinds may occur in the rest of the text.
    for (const std::string_view link : INVITE_LINKS)
      if (const size_t at = text.find(link); at != text.npos) code = std::min(code, at + link.size());
    masked += text.substr(0, code);
    if (code == text.npos) return masked;
    const size_t end = std::min(text.find_first_not_of(CODE, code), text.size());
    if (end > code) masked += "•••";
    // Moves past the link even when no code follows it, so the loop always ends. "discord.gg/abc
    // hi" gives "discord.gg/•••" and leaves " hi".
    text.remove_prefix(end);
  }
}

// The result may view the caller's code, whose storage must outlive it.
std::string_view shown_invite_code(std::string_view code) {
  return prefs::applied().hides_invites() && !code.empty() ? "•••" : code;
}

std::string with_names(const store::Store& store, const Message& message, std::string_view text) {
  // Judged once on the whole text, because the loop shortens it.
  const bool is_mixed = text::runs_from_right(text);
  std::string plain;
  while (true) {
    const size_t open = text.find('<');
    const size_t close = open == text.npos ? open : text.find('>', open);
    plain += text.substr(0, open);
    if (close == text.npos) return open == text.npos ? plain : plain.append(text.substr(open));
    std::string shown = plain_token(store, message, text.substr(open + 1, close - open - 1));
    // Otherwise right-to-left text around a name would move its "@" to the wrong end, and a right-to-left name would
    // drag the numbers beside it along.
    if (!shown.empty() && (is_mixed || text::runs_from_right(shown))) shown = text::isolated(shown);
    // A "<" that opens nothing may stand before one that does.
    plain += shown.empty() ? "<" : shown;
    // In "a < b <@42>" the first token is " b <@42", which is nothing, so only its "<" is passed
    // and the mention is found next.
    text.remove_prefix(shown.empty() ? open + 1 : close + 1);
  }
}

std::string mentions_to_plain_text(const store::Store& store, const Message& message, std::string_view text) {
  // Masking comes first, so it searches the text as written and not the names put in.
  return with_names(store, message, shown_text(text));
}

}
