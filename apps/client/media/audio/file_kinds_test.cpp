#include <doctest/doctest.h>

#include "media/audio/file_kinds.h"

TEST_CASE("a sound file is known by its type or the end of its name") {
  using audio::is_audio_file;
  CHECK(is_audio_file("Song.MP3"));
  CHECK(is_audio_file("voice-message", "audio/ogg"));
  CHECK_FALSE(is_audio_file("song.mp3.txt"));
  CHECK_FALSE(is_audio_file("flac", "text/plain"));
}
