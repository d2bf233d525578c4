#include "app/messages/outgoing_emoji.h"

#include <algorithm>

#include "store/channels.h"
#include "store/guilds.h"
#include "store/nitro.h"
#include "store/permissions.h"
#include "text/emoji/emoji.h"

namespace app {
namespace {

// "<:octopus:12>", "<t:1700000000:R>": text in angle brackets is finished already.
size_t finished_length(std::string_view text) {
  constexpr size_t LONGEST = 120;
  const size_t end = text.substr(0, LONGEST).find('>');
  return text.starts_with('<') && end != text.npos ? end + 1 : 0;
}

bool is_name_character(char c) {
  return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_' || c == '-' || c == '+';
}

// Between the colons at the front; empty: nothing that could be a name.
std::string_view name_at_front(std::string_view text) {
  constexpr size_t SHORTEST = 2, LONGEST = 32;
  const size_t end = text.substr(0, LONGEST + 2).find(':', 1);
  if (end == text.npos || end <= SHORTEST) return {};
  const std::string_view name = text.substr(1, end - 1);
  return std::ranges::all_of(name, is_name_character) ? name : std::string_view();
}

// A server's own emoji by its exact name.
const GuildEmoji* own_emoji(const EmojiRights& rights, const std::vector<const Guild*>& guilds, std::string_view name) {
  for (const Guild* guild : guilds) {
    const auto found = std::ranges::find_if(guild->emojis, [&](const GuildEmoji& emoji) {
      return emoji.name == name && may_use(rights, guild->id, emoji);
    });
    if (found != guild->emojis.end()) return &*found;
  }
  return nullptr;
}

std::string emoji_called(std::string_view name, const GuildEmoji* own, uint8_t skin_tone) {
  if (own) return emoji_text(*own);
  const auto standard = emoji::unicode_emoji_text(emoji::find_by_name(name).value_or(name));
  if (!standard) return {};
  return std::string(emoji::with_skin_tone(*standard, skin_tone).value_or(*standard));
}

}

EmojiRights emoji_rights(const store::Store& store, Snowflake channel) {
  return {.guild = store::guild_of(store, channel),
          .anywhere = store::has_nitro(store),
          .external = store::allows(store, channel, discord::model::USE_EXTERNAL_EMOJIS)};
}

bool may_use(const EmojiRights& rights, Snowflake owner, const GuildEmoji& emoji) {
  const bool is_own = rights.guild == owner;
  if (!usable(emoji) || (!is_own && !rights.external)) return false;
  return rights.anywhere || (!emoji.animated && (is_own || emoji.managed));
}

std::vector<const Guild*> emoji_guilds(const store::Store& store, const EmojiRights& rights) {
  std::vector<const Guild*> guilds;
  const auto add = [&](Snowflake id) {
    if (const Guild* guild = store::guild(store, id); guild && !guild->emojis.empty()) guilds.push_back(guild);
  };
  if (rights.guild) add(*rights.guild);
  for (const Snowflake id : store->guild_order)
    if (id != rights.guild) add(id);
  return guilds;
}

std::string emoji_text(const GuildEmoji& emoji) {
  return emoji_text(ReactionEmoji{emoji.id.value_or(Snowflake{}), emoji.name, emoji.animated});
}

std::string emoji_text(const ReactionEmoji& emoji) {
  if (!emoji.id) return emoji.name;
  return fmt::format("<{}:{}:{}>", emoji.animated ? "a" : "", emoji.name, to_string(*emoji.id));
}

std::string replace_shortcodes(const store::Store& store, Snowflake channel, std::string_view text, uint8_t skin_tone) {
  if (!text.contains(':')) return std::string(text);
  const EmojiRights rights = emoji_rights(store, channel);
  const std::vector<const Guild*> guilds = emoji_guilds(store, rights);
  std::string replaced;
  bool in_code = false;
  while (!text.empty()) {
    const size_t taken = std::max<size_t>(1, finished_length(text));
    if (text.front() == '`') in_code = !in_code;
    if (text.front() == ':' && !in_code) {
      const std::string_view name = name_at_front(text);
      const std::string emoji = name.empty() ? "" : emoji_called(name, own_emoji(rights, guilds, name), skin_tone);
      if (!emoji.empty()) {
        replaced += emoji;
        text.remove_prefix(name.size() + 2);
        continue;
      }
    }
    replaced += text.substr(0, taken);
    text.remove_prefix(taken);
  }
  return replaced;
}

}
