#include <cstdlib>
#include <thread>

#include <doctest/doctest.h>

#include "base/files.h"
#include "media/audio/cues.h"

TEST_CASE("the cues that the folder lacks are downloaded, each once") {
  char name[] = "/tmp/cues-XXXXXX";
  const std::filesystem::path folder = mkdtemp(name);
  const auto all = audio::SoundPlayer().prefetch_cues(folder);
  REQUIRE(all.size() == 15);
  CHECK(audio::cue_for_address(all[4]) == audio::SoundCue::OwnJoin);
  CHECK(audio::cue_for_address(all.back()) == audio::SoundCue::Message);
  CHECK_FALSE(audio::cue_for_address("https://example.org/a.mp3"));

  files::replace(folder / "mute.mp3", std::string(256, 'x'));  // too short for a sound
  files::replace(folder / "message1.mp3", std::string(257, 'x'));
  CHECK(audio::SoundPlayer().prefetch_cues(folder) == std::vector(all.begin(), all.end() - 1));
  std::filesystem::remove_all(folder);
}

TEST_CASE("a cue that turns out to be no sound is asked for again") {
  audio::SoundPlayer player;
  const auto all = player.prefetch_cues({});
  player.load_cue(audio::SoundCue::Mute, std::make_shared<const std::string>("<html>Log in to this hotspot</html>"));
  for (int tries = 0; tries < 2000 && player.prefetch_cues({}) != all; ++tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  CHECK(player.prefetch_cues({}) == all);
}
