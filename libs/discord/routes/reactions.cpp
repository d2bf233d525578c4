#include "discord/routes/reactions.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<std::vector<User>> who_reacted(Snowflake channel, Snowflake message, const ReactionEmoji& emoji, uint32_t limit) {
  return {Get, path("/channels/{}/messages/{}/reactions/{}?limit={}&type=0", channel, message,
                    Escaped{path_segment(emoji)}, limit)};
}

Route<> set_own_reaction(Snowflake channel, Snowflake message, const ReactionEmoji& emoji, bool reacts) {
  return in_open_thread(channel, Route<>(reacts ? Put : Delete, path("/channels/{}/messages/{}/reactions/{}/@me",
                                                                     channel, message, Escaped{path_segment(emoji)})));
}

}
