#include "ui/guild_menu/mark_read.h"

#include <algorithm>

#include "app/changes.h"
#include "app/messages/read_marks.h"
#include "app/navigation.h"
#include "discord/routes/read_states.h"
#include "store/channels.h"
#include "store/read_states.h"

namespace ui::guild_menu {
namespace {

using Marks = std::vector<routes::ReadMark>;

// They stay whatever the service says.
Marks put(App& app, Marks marks, AsOf as_of) {
  for (const auto& [channel, message] : marks) store::mark_read_to(app.store(), channel, message, as_of);
  return marks;
}

void send(App& app, const Marks& marks) {
  app::change(app, routes::ack_bulk(marks), marks, put, "Couldn't mark the server as read: {e}");
}

}

void mark_servers_read(App& app, std::span<const Snowflake> guilds) {
  std::vector<Snowflake> unread;
  for (const auto& [id, channel] : app.store()->channels) {
    const bool wanted = channel.guild_id && std::ranges::find(guilds, *channel.guild_id) != guilds.end();
    if (wanted && (store::channel_unread(app.store(), id) || store::mention_count(app.store(), id) > 0))
      unread.push_back(id);
  }

  Marks marks;
  for (const Snowflake channel : unread) {
    // The open one is also let go, in case it was kept unread by hand.
    if (channel == app::place(app).channel) {
      app::mark_channel_read(app, channel);
      continue;
    }
    const auto message = store::mark_channel_read(app.store(), channel);
    if (!message) continue;
    marks.push_back({channel, *message});
    if (marks.size() == routes::MOST_READ_MARKS) send(app, std::exchange(marks, {}));
  }
  if (!marks.empty()) send(app, marks);

  // The open channel has mostly been acknowledged by itself, while its marker still shows.
  const auto open = app::place(app).channel;
  const auto guild = open ? store::guild_of(app.store(), *open) : std::nullopt;
  if (guild && std::ranges::find(guilds, *guild) != guilds.end()) app.state<app::UnreadMarker>() = {};
}

}
