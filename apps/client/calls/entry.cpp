#include "calls/entry.h"

#include <algorithm>

#include "discord/api/server.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "store/users.h"
#include "store/voice_states.h"

namespace voice_call {

using discord::model::Snowflake;

const char* why_no_entry(const store::Store& store, std::optional<Snowflake> guild, Snowflake id) {
  using discord::model::CONNECT, discord::model::MOVE_MEMBERS;
  if (!guild) return nullptr;
  if (!store::can_view_channel(store, id)) return "You can't see this voice channel any more.";
  if (!store::allows(store, id, CONNECT)) return "You don't have permission to join this voice channel.";
  const store::Channel& channel = *store::channel(store, id);
  if (channel.type == discord::model::ChannelType::Stage &&
      discord::server::is_service_itself(discord::server::base_url()))
    return "Discord doesn't encrypt stages from end to end. TalVerno only joins encrypted calls.";
  const auto is_other = [&](Snowflake user) { return !store::is_me(store, user); };
  const auto others = std::ranges::count_if(store::voice_members(store, id), is_other);
  const uint32_t limit = channel.user_limit;
  const bool is_full = limit > 0 && others >= limit;
  return is_full && !store::allows(store, id, MOVE_MEMBERS) ? "This voice channel is full." : nullptr;
}

}
