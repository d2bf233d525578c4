#include "app/people/member_list_subscription.h"

#include <algorithm>
#include <unordered_map>

#include "backend/commands/servers.h"
#include "backend/link.h"
#include "store/channels.h"

namespace app {
namespace {

struct Windows {
  std::unordered_map<Snowflake, uint32_t> by_channel;
};

}

void subscribe_member_list(App& app, Snowflake channel) {
  const auto guild = store::guild_of(app.store(), channel);
  if (!guild) return;
  const uint32_t windows = app.state<Windows>().by_channel.try_emplace(channel, 1).first->second;
  send_command(app.link(), commands::SubscribeMemberList{*guild, channel, windows});
}

void widen_member_list(App& app, Snowflake channel, uint32_t windows) {
  uint32_t& known = app.state<Windows>().by_channel.try_emplace(channel, 1).first->second;
  windows = std::min(windows, 3u);
  if (windows <= known) return;
  known = windows;
  subscribe_member_list(app, channel);
}

void forget_member_list(App& app, Snowflake channel) {
  app.state<Windows>().by_channel.erase(channel);
}

}
