/*
 * Plays a signed-in client against a test server that also stands in for Spotify, and checks the
 * presence others see, the player's card, the slash command and listening along. A case sets up
 * the service's side first (what plays, which requests are refused), then acts through the
 * client's screen, keyboard or settings, and at the end looks at the player, the requests received
 * or the painted text. Effects that take a while are awaited through server.until; the rest are
 * checked straight away.
 */
#include <doctest/doctest.h>

#include "app/settings/account_document.h"
#include "discord/testing/records.h"
#include "discord/testing/spotify.h"
#include "local/prefs/experiments.h"
#include "testing/signed_in.h"

namespace {

using namespace discord::testing;
using json::object, json::Value, toolkit::Key;

// The order of the members matters: the person comes from the server, the player from both, and
// the client signs in to the same server as that same person. Each initialiser reads members
// declared above it.
struct Listener {
  void connect() {
    connect_spotify(server.world, person);
    server.settle();
  }
  void show_card() { ana.app.state<prefs::Advanced>().experiments.spotify_player = true; }
  bool comes_to_show(std::string_view text) {
    return server.until([&] { return ana.screen.painted(text); });
  }
  bool others_hear(std::string_view title) {
    // No activity at all counts as an empty title, so others_hear("") waits until the track is
    // gone from the presence.
    return server.until([&] {
      const auto activities = person.presence["activities"].items();
      return (activities.empty() ? "" : activities[0]["details"].text()) == title;
    });
  }

  ::testing::Server server;
  Person& person = server.person("ana");
  SpotifyPlayer& player = discord::testing::spotify_player(server.world, person);
  ::testing::SignedIn ana{server, "ana"};
};

}

TEST_CASE_FIXTURE(Listener, "spotify: the presence follows the track, past the end of a token") {
  play_on_spotify(server.world, person, 0);
  connect();
  CHECK(others_hear("Slow Sourdough"));
  // The token runs out between two tracks, so the second title arrives only if the client gets
  // past that. The count below covers the whole case: one request for a token, not one for each
  // track.
  expire_spotify_token(person);
  play_on_spotify(server.world, person, 1);
  CHECK(others_hear("Kettle Song"));
  CHECK(server.seen("/users/@me/connections/spotify/ana/access-token").size() == 1);
}

TEST_CASE_FIXTURE(Listener, "spotify: either switch takes the track out of the presence at once") {
  play_on_spotify(server.world, person, 0);
  connect();
  REQUIRE(others_hear("Slow Sourdough"));
  SUBCASE("the connection's") {
    server.ask("ana", "PATCH", "/users/@me/connections/spotify/ana", object({{"show_activity", false}}));
  }
  SUBCASE("the account's") {
    app::write_setting(ana.app, "show_current_game", false);
  }
  // Counted after the switch and before the wait, so the equality below shows that the presence
  // was emptied without asking Spotify anything more.
  const size_t asked = server.seen("/v1/").size();
  CHECK(others_hear(""));
  CHECK(server.seen("/v1/").size() == asked);
}

TEST_CASE_FIXTURE(Listener, "spotify: the card tells what is missing, and starts music on a device") {
  show_card();
  CHECK(ana.shows("Connect Spotify to your"));
  connect();
  ana.screen.advance(30);
  CHECK(ana.shows("Nothing is playing"));

  ana.click("Playlists");
  ana.click("Baking Day");
  // No device is open yet, so the chosen playlist can't start. Picking the radio must then start
  // it without the playlist being chosen a second time.
  CHECK(ana.shows("Spotify isn't open on any of your devices."));
  ana.click("Play on a Device");
  ana.click("Kitchen Radio");
  CHECK(comes_to_show("Slow Sourdough"));
}

TEST_CASE_FIXTURE(Listener, "spotify: the card's controls reach the player, and a refused one is taken back") {
  play_on_spotify(server.world, person, 0);
  connect();
  show_card();
  // Controls are found by their current name. The first click on Repeat renames it to Repeat One,
  // and the click on that leaves the player at "track".
  for (const char* control : {"Next Track", "Shuffle", "Repeat", "Repeat One", "Pause"}) ana.click(control);
  CHECK(comes_to_show("Kettle Song"));
  CHECK((player.shuffle && player.repeat == "track" && !player.is_playing));

  ana.click("Position");
  // A click lands in the middle of a control: half of 187,000 ms is 93,500, with about 2 percent
  // allowed either way. The volume slider gives 50 for the same reason.
  CHECK(player.position_ms == doctest::Approx(187'000 / 2).epsilon(0.02));
  ana.click("Spotify Volume");
  ana.click("Volume");
  CHECK(player.volume == 50);
  ana.key(Key::Escape);

  // The refusal is in place before the popout opens; Midnight Snacks must still be there to click
  // and must start the music.
  server.fault("/v1/me/playlists", {.status = 403});
  ana.click("Playlists");
  ana.click("Midnight Snacks");
  CHECK(comes_to_show("Slow Sourdough"));

  server.fault("/v1/me/player/pause", {.status = 403});
  ana.click("Pause");
  CHECK(ana.shows("Spotify only lets Premium accounts"));
  // Waits for the name Pause to be back, which shows that the card again takes the track as
  // playing after the refusal.
  CHECK(server.until([&] { return ana.screen.find("Pause") != nullptr; }));
}

TEST_CASE_FIXTURE(Listener, "spotify: the card answers the keyboard alone") {
  // Walks backwards with Shift+Tab and stops before pressing if the control already has the focus.
  // The limit of 200 turns an unreachable control into a failure instead of an endless loop.
  const auto tab_to = [&](std::string_view name) {
    for (int tabs = 0; tabs < 200; ++tabs) {
      if (const auto* control = ana.screen.find(name); control && ana.app.ctx().focused() == control->id) return;
      ana.key(Key::Tab, {.shift = true});
    }
    FAIL("Tab never reaches " << name);
  };
  play_on_spotify(server.world, person, 0);
  connect();
  show_card();
  REQUIRE(comes_to_show("Slow Sourdough"));
  tab_to("Spotify Volume");
  ana.key(Key::Enter);
  tab_to("Volume");
  const auto volume = player.volume;
  ana.key(Key::ArrowLeft);
  CHECK(player.volume < volume);
  ana.key(Key::Escape);

  tab_to("Pause");
  ana.key(Key::Enter);
  CHECK_FALSE(player.is_playing);
  tab_to("Position");
  const auto position = player.position_ms;
  ana.key(Key::ArrowRight);
  CHECK(player.position_ms > position);

  // The player was paused above, so is_playing can only be true again if the row reached with the
  // arrow key was really started.
  tab_to("Playlists");
  ana.key(Key::Enter);
  ana.key(Key::ArrowDown);
  ana.key(Key::Enter);
  CHECK(player.is_playing);
}

TEST_CASE_FIXTURE(Listener, "spotify: the slash command offers the public playlists") {
  connect();
  ana.type("/spotify pl");
  CHECK(ana.shows("Baking Day"));
  CHECK_FALSE(ana.shows("Midnight Snacks"));

  // The refusal is set before the event, so what the client asks in answer to it fails. The
  // playlist offered earlier must then disappear instead of lingering.
  server.fault("/v1/users", {.status = 403});
  server.world.tell_all("USER_CONNECTIONS_UPDATE", object({}));
  CHECK_FALSE(ana.shows("Baking Day"));
}

TEST_CASE_FIXTURE(Listener, "spotify: listening along follows a friend's tracks until they stop") {
  connect();
  Person& cleo = server.person("cleo");
  // An empty track name sends an empty activity list, which means that cleo has stopped. Otherwise
  // the name serves as both the title and the sync_id.
  const auto cleo_plays = [&](const char* track) {
    const Value music = object({{"type", 2},
                                {"name", "Spotify"},
                                {"details", track},
                                {"sync_id", track},
                                {"party", object({{"id", "spotify:1"}})}});
    cleo.presence.set("activities", *track ? json::list({music}) : json::list());
    server.world.tell_all("PRESENCE_UPDATE", presence_record(cleo));
    server.settle();
  };
  cleo_plays("kettle");
  ana.click("Cleo Marsh");
  ana.click("Listen Along");
  CHECK(ana.shows("Listen Along: Open Spotify on one of your devices first, then try again."));

  play_on_spotify(server.world, person, 0);
  cleo_plays("crumbs");
  // The same presence is sent twice on purpose. Two play requests in the whole case are one for
  // kettle, which found no device, and one for crumbs, so the repeat must not start the track
  // again.
  cleo_plays("crumbs");
  CHECK(player.track == 2);
  CHECK(server.seen("/v1/me/player/play").size() == 2);
  cleo_plays("");
  CHECK(ana.shows("They stopped listening to Spotify."));
}
