#include "ui/guild_menu/mark_read.h"

#include <algorithm>

#include "app/messages/read_marks.h"
#include "app/navigation.h"
#include "backend/commands/messages.h"
#include "backend/link.h"
#include "store/channels.h"
#include "store/read_states.h"

namespace ui::guild_menu {

std::vector<Snowflake> unread_channels(const store::Store& store, std::span<const Snowflake> guilds) {
  std::vector<Snowflake> unread;
  for (const auto& [id, channel] : store->channels) {
    const bool wanted = channel.guild_id && std::ranges::find(guilds, *channel.guild_id) != guilds.end();
    if (wanted && (store::channel_unread(store, id) || store::mention_count(store, id) > 0)) unread.push_back(id);
  }
  return unread;
}

void mark_servers_read(App& app, std::span<const Snowflake> guilds) {
  commands::AckMessages read;
  for (const Snowflake channel : unread_channels(app.store(), guilds)) {
    // The user may have marked the open channel as unread, which ends, too.
    if (channel == app::place(app).channel) {
      app::mark_channel_read(app, channel);
      continue;
    }
    const auto message = store::mark_channel_read(app.store(), channel);
    if (!message) continue;
    app::note_mark(app, channel, *message);
    read.marks.push_back({channel, *message});
    if (read.marks.size() == discord::routes::MOST_READ_MARKS) send_command(app.link(), std::exchange(read, {}));
  }
  if (!read.marks.empty()) send_command(app.link(), read);

  // The open channel is usually read already, but its "NEW" line may still show.
  const auto open = app::place(app).channel;
  const auto guild = open ? store::guild_of(app.store(), *open) : std::nullopt;
  if (guild && std::ranges::find(guilds, *guild) != guilds.end()) app.state<app::UnreadMarker>() = {};
}

}
