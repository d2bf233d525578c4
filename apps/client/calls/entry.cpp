#include "calls/entry.h"

#include <algorithm>

#include "store/channels.h"
#include "store/permissions.h"
#include "store/users.h"
#include "store/voice_states.h"

namespace voice_call {

const char* why_no_entry(const store::Store& store, discord::model::Snowflake id) {
  using discord::model::CONNECT, discord::model::MOVE_MEMBERS;
  const store::Channel* channel = store::channel(store, id);
  if (!channel || !channel->guild_id) return nullptr;
  if (!store::allows(store, id, CONNECT)) return "You don't have permission to join this voice channel.";
  const auto is_other = [&](auto user) { return !store::is_me(store, user); };
  const auto others = std::ranges::count_if(store::voice_members(store, id), is_other);
  const bool is_full = channel->user_limit > 0 && others >= channel->user_limit;
  return is_full && !store::allows(store, id, MOVE_MEMBERS) ? "This voice channel is full." : nullptr;
}

}
