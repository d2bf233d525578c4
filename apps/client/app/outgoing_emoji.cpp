#include "app/outgoing_emoji.h"

#include <algorithm>

#include "store/channels.h"
#include "store/guilds.h"
#include "text/emoji/emoji.h"

namespace app {
namespace {

using discord::model::Guild, discord::model::GuildEmoji;

// "<:octopus:12>", "<t:1700000000:R>": what stands in angle brackets is finished already.
size_t finished_length(std::string_view text) {
  constexpr size_t LONGEST = 120;
  const size_t end = text.substr(0, LONGEST).find('>');
  return text.starts_with('<') && end != text.npos ? end + 1 : 0;
}

// Between the colons at the front; empty: nothing that could be a name.
std::string_view name_at_front(std::string_view text) {
  const std::string_view name = text.substr(1, text.find(':', 1) - 1);
  const bool closed = name.size() + 1 < text.size();
  return closed && name.find_first_of(" \t\n`<>") == name.npos ? name : std::string_view();
}

std::string emoji_called(std::string_view name, const Guild* guild, uint8_t skin_tone) {
  if (guild) {
    const auto own = std::ranges::find_if(guild->emojis,
                                          [=](const GuildEmoji& emoji) { return emoji.name == name && usable(emoji); });
    if (own != guild->emojis.end())
      return fmt::format("<{}:{}:{}>", own->animated ? "a" : "", name, to_string(*own->id));
  }
  const auto standard = emoji::unicode_emoji_text(name);
  if (!standard) return {};
  return std::string(emoji::with_skin_tone(*standard, skin_tone).value_or(*standard));
}

}

std::string replace_shortcodes(const store::Store& store, discord::model::Snowflake channel, std::string_view text,
                               uint8_t skin_tone) {
  const auto guild_id = store::guild_of(store, channel);
  const Guild* guild = guild_id ? store::guild(store, *guild_id) : nullptr;
  std::string replaced;
  bool in_code = false;
  while (!text.empty()) {
    size_t taken = std::max<size_t>(1, in_code ? 0 : finished_length(text));
    if (text.front() == '`') in_code = !in_code;
    if (text.front() == ':' && !in_code) {
      const std::string_view name = name_at_front(text);
      if (const std::string emoji = name.empty() ? "" : emoji_called(name, guild, skin_tone); !emoji.empty()) {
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
