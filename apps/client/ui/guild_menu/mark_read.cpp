#include "ui/guild_menu/mark_read.h"

#include <algorithm>

#include "app/messages/read_marks.h"
#include "app/navigation.h"
#include "app/requests.h"
#include "store/channels.h"
#include "store/read_states.h"

namespace ui::guild_menu {
namespace {

constexpr size_t MOST_PER_REQUEST = 100;

void send(App& app, json::Value read_states) {
  app::request(app, app::Post{"/read-states/ack-bulk", json::object({{"read_states", std::move(read_states)}})},
               [](App& app, app::Answer answer) { app::failed(app, answer, "Couldn't mark the server as read: {e}"); });
}

}

void mark_servers_read(App& app, std::span<const Snowflake> guilds) {
  std::vector<Snowflake> unread;
  for (const auto& [id, channel] : app.store()->channels) {
    const bool wanted = channel.guild_id && std::ranges::find(guilds, *channel.guild_id) != guilds.end();
    if (wanted && (store::channel_unread(app.store(), id) || store::mention_count(app.store(), id) > 0))
      unread.push_back(id);
  }

  json::Value read_states = json::list();
  for (const Snowflake channel : unread) {
    // The open one is also let go, in case it was kept unread by hand.
    if (channel == app::place(app).channel) {
      app::mark_channel_read(app, channel);
      continue;
    }
    const auto message = store::mark_channel_read(app.store(), channel);
    if (!message) continue;
    read_states.push(json::object({{"channel_id", channel}, {"message_id", *message}, {"read_state_type", 0}}));
    if (read_states.items().size() == MOST_PER_REQUEST) send(app, std::exchange(read_states, json::list()));
  }
  if (!read_states.items().empty()) send(app, std::move(read_states));
}

}
