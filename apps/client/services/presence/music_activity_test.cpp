/*
 * Checks the whole JSON of an activity, the answers that give none, and the exact limit at which a
 * moved start becomes a change.
 */
#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "services/presence/music_activity.h"

namespace presence {
namespace {

// Replaces one member of a fixed answer. Its second artist has no name and its third no id, so the
// lists of ids and names differ.
std::optional<json::Value> heard(uint64_t now_ms, const char* key = "", json::Value changed = {}) {
  json::Value playing = json::parse(R"({"is_playing": true, "progress_ms": 30000, "item": {"id": "t", "name": "Kettle",
      "duration_ms": 90000, "artists": [{"id": "a", "name": "Ann"}, {"id": "x"}, {"name": "Ben"}],
      "album": {"name": "Tea", "images": [{"url": "https://i.example/image/big"}, {"url": "small"}]}}})")
                            .value();
  playing.set(key, std::move(changed));
  return music_activity(playing, discord::model::Snowflake{7}, now_ms);
}

}

TEST_CASE("music: a playing track becomes an activity that others can join") {
  // The start is 100000 - 30000 = 70000, and the length of 90000 puts the end at 160000.
  CHECK(
      to_text(heard(100'000).value()) ==
      R"({"assets":{"large_image":"spotify:big","large_text":"Tea"},"details":"Kettle","flags":48,)"
      R"("metadata":{"album_id":null,"artist_ids":["a","x"],"context_uri":null},"name":"Spotify","party":{"id":"spotify:7"},)"
      R"("state":"Ann; Ben","sync_id":"t","timestamps":{"end":160000,"start":70000},"type":2})");
  CHECK_FALSE(heard(100'000, "is_playing", false));
  CHECK_FALSE(heard(100'000, "currently_playing_type", "ad"));
  CHECK_FALSE(heard(100'000, "item", json::object({{"name", "a local file"}, {"duration_ms", 1}})));
}

TEST_CASE("music: a seek or a stop is news, playing on is not") {
  // The starts are 70000 and 105000 - 37999 = 67001, which is 2999 apart. One millisecond more of
  // progress makes it 3000, and that is a jump.
  CHECK(same_music_state(heard(100'000), heard(105'000, "progress_ms", 37'999)));
  CHECK_FALSE(same_music_state(heard(100'000), heard(105'000, "progress_ms", 38'000)));
  CHECK_FALSE(same_music_state(heard(100'000), heard(105'000, "progress_ms", 0)));
  CHECK_FALSE(same_music_state(heard(100'000), {}));
  CHECK(same_music_state({}, {}));
}

}
