#include "backend/presence_commands.h"

#include "backend/tasks/spotify_presence.h"
#include "services/registry.h"

namespace backend {

void update_presence(NetworkSide& side, commands::UpdatePresence&& update) {
  side.presence.set_and_send(std::move(update.presence));
}

void set_rpc_user(NetworkSide& side, commands::SetRpcUser&& set) {
  *side.rpc_user = std::move(set.user);
}

void set_activities(NetworkSide& side, commands::SetActivities&& set) {
  net::spawn(
      share_local_activities_task(side.session, side.presence, side.games, ++side.games.generation, std::move(set)));
}

void watch_spotify(NetworkSide& side, commands::WatchSpotify&& watch) {
  side.spotify_watch = net::start(spotify_presence_task(side.session, side.presence, watch));
}

void announce_to_registry(NetworkSide& side, commands::RegistryAnnounce&& me) {
  side.announcement = {};
  const bool is_hidden = me.share && me.invisible;
  if (!is_hidden) side.announcement = net::start(registry::announce(side.events, me.user, me.share));
}

void ask_registry(NetworkSide& side, commands::RegistryQuery&& asked) {
  net::spawn(registry::look_up(side.events, std::move(asked.users)));
}

}
