#include "app/people/member_list_subscription.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "backend/commands/servers.h"
#include "backend/link.h"
#include "store/channels.h"
#include "store/members.h"

namespace app {
namespace {

constexpr size_t KEPT_SERVERS = 10;

struct Subscriptions {
  std::unordered_map<Snowflake, uint32_t> windows;  // by channel
  std::vector<Snowflake> servers;                   // the one looked at last stands last
};

// A list that is held no longer isn't subscribed to any more either: the service sends a list whole only to who comes
// to it.
void look_at_server(App& app, Snowflake guild) {
  auto& servers = app.state<Subscriptions>().servers;
  std::erase(servers, guild);
  servers.push_back(guild);
  if (servers.size() <= KEPT_SERVERS) return;
  send_command(app.link(), commands::SubscribeMemberList{.guild = servers.front()});
  servers.erase(servers.begin());
  store::keep_member_lists(app.store(), servers);
}

}

void subscribe_member_list(App& app, Snowflake channel) {
  const auto guild = store::guild_of(app.store(), channel);
  if (!guild) return;
  look_at_server(app, *guild);
  const uint32_t windows = app.state<Subscriptions>().windows.try_emplace(channel, 1).first->second;
  send_command(app.link(), commands::SubscribeMemberList{*guild, channel, windows});
}

void widen_member_list(App& app, Snowflake channel, uint32_t windows) {
  uint32_t& known = app.state<Subscriptions>().windows.try_emplace(channel, 1).first->second;
  windows = std::min(windows, 3u);
  if (windows <= known) return;
  known = windows;
  subscribe_member_list(app, channel);
}

void forget_member_list(App& app, Snowflake channel) {
  app.state<Subscriptions>().windows.erase(channel);
}

}
