#include "app/people/friend_changes.h"

#include <unordered_set>

#include "app/requests.h"
#include "app/toasts.h"
#include "backend/commands/relationships.h"
#include "backend/link.h"
#include "discord/routes/relationships.h"

namespace app {
namespace {

struct UnderWay {
  std::unordered_set<Snowflake> users;
};

}

void change_friendship(App& app, Snowflake user, bool add, const char* where) {
  constexpr size_t MANY = 3;
  auto& users = app.state<UnderWay>().users;
  if (!users.insert(user).second) return;
  if (users.size() == MANY) toast(app, "Sending friend requests one at a time, so Discord doesn't flag your account.");
  send_command(app.link(), commands::UpdateFriend{user, add, where});
}

bool is_changing_friendship(App& app, Snowflake user) {
  return app.state<UnderWay>().users.contains(user);
}

void friend_change_done(App& app, const events::FriendChangeDone& event) {
  app.state<UnderWay>().users.erase(event.user);
}

void block_user(App& app, Snowflake user) {
  request(app, routes::block(user), "Couldn't block them: {e}");
}

void unblock_user(App& app, Snowflake user) {
  request(app, routes::remove_relationship(user), "Couldn't unblock them: {e}");
}

}
