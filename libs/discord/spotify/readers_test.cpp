/*
 * Checks how the Spotify readers treat missing fields and fields of the wrong kind, and how
 * episodes differ from tracks.
 */
#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "discord/spotify/readers.h"

namespace discord::spotify {

TEST_CASE("spotify: items without an id are passed by, and what is of another kind counts as absent") {
  // The null id and the bare number are dropped. The empty id is kept, with the number 5 read as
  // an empty name and the text "true" as false.
  const auto devices =
      collect_devices(*json::parse(R"([{"id": null}, 3, {"id": "", "name": 5, "is_active": "true"}])"));
  REQUIRE(devices.size() == 1);
  CHECK(devices[0].name.empty());
  CHECK_FALSE(devices[0].is_active);

  const auto playlists = collect_playlists(*json::parse(
      R"([null, {"name": "No id"}, {"id": "p", "name": "Mix", "public": null, "images": [{"url": "big"}, {"url": "small"}]}])"));
  REQUIRE(playlists.size() == 1);
  // No "uri" was given, so it is built from the id.
  CHECK(playlists[0].uri == "spotify:playlist:p");
  CHECK(playlists[0].picture == "small");
  CHECK(playlists[0].is_public);
}

TEST_CASE("spotify: an episode has its show in place of artists") {
  // "Track" with a capital isn't a known mode and becomes "off".
  const auto episode = read_playback(*json::parse(R"({"repeat_state": "Track", "device": {"volume_percent": null},
      "item": {"name": "Yeast", "show": {"name": "Bread Talk"}, "images": [{"url": "cover"}]}})"));
  REQUIRE(episode);
  CHECK(episode->artists == "Bread Talk");
  CHECK(episode->picture == "cover");
  CHECK(episode->repeat == "off");
  CHECK_FALSE(episode->can_set_volume);
}

}
