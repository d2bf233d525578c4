#pragma once

#include <optional>
#include <string>
#include <vector>

#include "store/store.h"

namespace app {

using discord::model::Guild, discord::model::GuildEmoji, discord::model::ReactionEmoji, discord::model::Snowflake;

// Which of the servers' own emoji the service takes in a channel.
struct EmojiRights {
  std::optional<Snowflake> guild;  // the channel's own; none: direct messages
  bool anywhere = false;           // with Nitro
  bool external = true;            // those of other servers
};
EmojiRights emoji_rights(const store::Store&, Snowflake channel);
bool may_use(const EmojiRights&, Snowflake owner, const GuildEmoji&);
std::vector<const Guild*> emoji_guilds(const store::Store&, const EmojiRights&);  // the channel's own first

std::string emoji_text(const GuildEmoji&);     // "<a:party:9>"
std::string emoji_text(const ReactionEmoji&);  // a standard one is its own text

// ":octopus:" as typed becomes the emoji, a server's own one first; not inside code. `skin_tone`: 1 to 5, 0 none.
std::string replace_shortcodes(const store::Store&, Snowflake channel, std::string_view text, uint8_t skin_tone);

}
