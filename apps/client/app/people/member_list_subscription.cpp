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

constexpr size_t KEPT_SERVERS = 10, WINDOW = 100;
constexpr uint32_t MOST_WINDOWS = 3;

struct Subscriptions {
  std::unordered_map<Snowflake, uint32_t> windows;  // by channel
  std::vector<Snowflake> servers;                   // the one looked at last is at the end
  std::optional<std::pair<Snowflake, std::string>> awaited;
};

// Returns the server whose lists are dropped to make room, if any. The service must be told, since it sends a whole
// list only to clients that subscribe anew.
std::optional<Snowflake> look_at_server(App& app, Snowflake guild) {
  auto& servers = app.state<Subscriptions>().servers;
  std::erase(servers, guild);
  servers.push_back(guild);
  if (servers.size() <= KEPT_SERVERS) return {};
  const Snowflake given_up = servers.front();
  servers.erase(servers.begin());
  store::keep_member_lists(app.store(), servers);
  return given_up;
}

}

void subscribe_member_list(App& app, Snowflake channel) {
  const store::Channel* listed = store::main_channel(app.store(), channel);
  if (!listed || !listed->guild_id) return;
  auto& subscriptions = app.state<Subscriptions>();
  subscriptions.awaited = store::member_list_id(app.store(), channel);
  uint32_t& windows = subscriptions.windows.try_emplace(channel, 1).first->second;
  // Channels share lists, so another channel may have loaded more of this one.
  if (const store::MemberList* held = store::member_list(app.store(), channel))
    windows = std::clamp(uint32_t((held->items.size() + WINDOW - 1) / WINDOW), windows, MOST_WINDOWS);
  const Snowflake guild = *listed->guild_id;
  send_command(app.link(), commands::SubscribeMemberList{guild, listed->id, windows, look_at_server(app, guild)});
}

void widen_member_list(App& app, Snowflake channel, uint32_t windows) {
  uint32_t& known = app.state<Subscriptions>().windows.try_emplace(channel, 1).first->second;
  windows = std::min(windows, MOST_WINDOWS);
  if (windows <= known) return;
  known = windows;
  subscribe_member_list(app, channel);
}

void await_member_list(App& app, Snowflake channel) {
  const auto list = store::member_list_id(app.store(), channel);
  if (!list || app.state<Subscriptions>().awaited == list) return;
  send_command(app.link(), commands::SubscribeMemberList{list->first, channel, 1, list->first});  // gives it up
  subscribe_member_list(app, channel);
}

void forget_member_list(App& app, Snowflake channel) {
  app.state<Subscriptions>().windows.erase(channel);
}

}
