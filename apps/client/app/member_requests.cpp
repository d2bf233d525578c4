#include "app/member_requests.h"

#include <algorithm>

#include "backend/commands/servers.h"
#include "backend/link.h"
#include "store/channels.h"
#include "store/members.h"

namespace app {

void request_members(App& app, Snowflake guild, std::span<const Snowflake> users) {
  constexpr size_t MOST_PER_COMMAND = 100;
  while (!users.empty()) {
    const auto asked = users.first(std::min(MOST_PER_COMMAND, users.size()));
    store::note_members_requested(app.store(), guild, asked);
    send_command(app.link(), commands::RequestGuildMembers{guild, {asked.begin(), asked.end()}});
    users = users.subspan(asked.size());
  }
}

void request_people_in(App& app, Snowflake channel, std::span<const Message> messages) {
  if (const auto guild = store::guild_of(app.store(), channel))
    request_members(app, *guild, store::missing_members_in(app.store(), *guild, messages));
}

}
