/*
 * Feeds the poller one answer at a time and checks, on the screen's clock, when it next sends a
 * SpotifyControl. Each case gets its own connected client with the experiment on.
 */
#include <doctest/doctest.h>

#include "app/account/session.h"
#include "backend/commands/music.h"
#include "local/prefs/experiments.h"
#include "testing/client.h"
#include "ui/spotify_player/player.h"

namespace ui::spotify_player {

TEST_CASE("spotify: the player is asked as often as what it does needs, and never twice at once") {
  const auto track = [](bool is_playing, uint64_t left_ms) {
    return events::Player{
        .playback = PlayerState{.progress_ms = 90'000 - left_ms, .duration_ms = 90'000, .is_playing = is_playing}};
  };
  const struct {
    Result<events::Player> answer;
    double seconds;
  } cases[] = {{track(true, 60'000), 3},
               {track(true, 400), 1},
               {track(false, 0), 10},
               {std::unexpected(base::Error{"Spotify returned 500"}), 30}};
  for (const auto& [answer, seconds] : cases) {
    CAPTURE(seconds);
    testing::Client client;
    client.app.state<app::Session>().connection = app::Connection::Connected;
    client.app.state<prefs::Advanced>().experiments.spotify_player = true;
    const auto asks_after = [&](double pause) {
      client.forget_sent();
      client.screen.advance(pause);
      client.screen.frame([&](toolkit::Context& ctx) { poll(client.app, ctx); });
      return client.has_sent<commands::SpotifyControl>();
    };
    CHECK(asks_after(0));
    client.receive(events::SpotifyState{answer});
    // The two pauses add up to 0.1 s past the interval, so the request has to fall between them.
    CHECK_FALSE(asks_after(seconds - 0.2));
    CHECK(asks_after(0.3));
    // The last request is still unanswered, so even a minute brings no other.
    CHECK_FALSE(asks_after(60));
  }
}

}
