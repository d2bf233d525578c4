#include "backend/tasks/spotify_presence.h"

#include "base/log.h"
#include "services/presence/activity_clock.h"
#include "services/presence/music_activity.h"

namespace backend {
namespace {

namespace spotify = discord::spotify;
using namespace std::chrono_literals;

constexpr const char* LOG = "talverno::backend";

// How often Spotify is asked for the track, and the service for the connection.
constexpr std::chrono::seconds POLL = 5s, WHILE_CONNECTED = 45min, WHILE_UNCONNECTED = 10min;

void show(SessionState& session, presence::Presence& presence, std::optional<json::Value> activity) {
  if (session.is_over || presence::same_music_state(session.spotify_activity, activity)) return;
  if (activity) {
    const json::Value& times = (*activity)["timestamps"];
    log::info(LOG, "spotify: listening to a track ({} ms long) in presence",
              *times["end"].integer() - *times["start"].integer());
  } else {
    log::info(LOG, "spotify: nothing playing; removed from presence");
  }
  session.spotify_activity = activity;
  presence.set_music_activity(std::move(activity));
}

net::Task<bool> may_watch(TaskContext session) {
  const auto shows = co_await spotify::shows_activity(session->spotify);
  if (!shows)
    log::warn(LOG, "spotify: couldn't get the connection's token: {}", shows.error().text);
  else if (*shows)
    log::info(LOG, "spotify: connected; watching what it plays");
  else
    log::info(LOG, "spotify: not connected to this account, or \"Display Spotify as your status\" is off");
  co_return shows.value_or(false);
}

net::Task<> follow_tracks(TaskContext session, presence::Presence& presence, Snowflake user) {
  for (auto left = WHILE_CONNECTED; left > 0s; left -= POLL) {
    const auto playing = co_await spotify::currently_playing(session->spotify);
    co_await net::sleep(0s);  // a job ends only at a wait, and an answer must not show once sharing was turned off
    if (playing)
      show(*session, presence, presence::music_activity(*playing, user, presence::now_ms()));
    else
      log::debug(LOG, "spotify: currently-playing answered {}", playing.error().text);
    if (!playing && !spotify::has_token(session->spotify)) {
      // Even a renewed token was refused; asking for more every few seconds would only burden the service.
      show(*session, presence, {});
      co_return co_await net::sleep(WHILE_UNCONNECTED);
    }
    co_await net::sleep(POLL);
  }
}

}

net::Task<> spotify_presence_task(TaskContext session, presence::Presence& presence, commands::WatchSpotify watch) {
  if (!watch.share) co_return show(*session, presence, {});
  while (true) {
    if (co_await may_watch(session)) {
      co_await follow_tracks(session, presence, watch.user);
    } else {
      show(*session, presence, {});
      co_await net::sleep(WHILE_UNCONNECTED);
    }
  }
}

}
