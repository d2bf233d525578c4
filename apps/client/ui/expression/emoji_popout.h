#pragma once

#include <functional>
#include <optional>

#include "app/app.h"
#include "discord/model/emoji.h"
#include "toolkit/types.h"

namespace toolkit {
class Context;
}

// The emoji picker in a window of its own: for reactions and for fields that take an emoji.
namespace ui::expression {

using discord::model::ReactionEmoji, discord::model::Snowflake;

struct EmojiRequest {
  toolkit::Vec2 at;                       // its left top corner
  std::optional<Snowflake> channel{};     // says which servers' emoji may be used; none: as in direct messages
  std::optional<Snowflake> only_guild{};  // offers no other server's emoji
  bool for_reaction = false;
  std::function<void(App&, const ReactionEmoji&)> picked;
};
void ask_for_emoji(App&, EmojiRequest);
void ask_for_reaction(App&, Snowflake channel, Snowflake message, toolkit::Vec2 at);
bool is_emoji_popout_open(App&);

void draw_emoji_popout(App&, toolkit::Context&);  // a frame piece

}
