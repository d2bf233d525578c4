#include <doctest/doctest.h>

#include "base/files.h"
#include "local/data_folders.h"
#include "media/expression_upload.h"

namespace {

// Silent frames of 26 ms, at 128 kbit/s.
std::string mp3(int frames) {
  std::string file;
  for (int i = 0; i < frames; ++i) file += "\xFF\xFB\x90\x44" + std::string(413, '\0');
  return file;
}

TEST_CASE("expression upload: the contents decide, not the name") {
  const auto outcome = [](auto read, const std::string& contents) {
    const auto path = data_folders::cache() / "picked.mp3";
    REQUIRE(files::replace(path, contents));
    const auto upload = read(path);
    return upload ? upload->media_type : upload.error().text;
  };
  const std::string largest = "GIF8" + std::string(512 * 1024 - 4, ' ');
  CHECK(outcome(media::read_sticker_upload, largest) == "image/gif");
  CHECK(outcome(media::read_sticker_upload, largest + " ") == "That file is too big (the limit is 512 KB).");
  CHECK(outcome(media::read_sticker_upload, "") == "Stickers must be PNG, APNG or GIF files.");
  CHECK(outcome(media::read_sound_upload, largest + " ") == "Sounds must be MP3 or OGG files.");
  CHECK(outcome(media::read_sound_upload, "OggS, but no more") == "audio/ogg");
  CHECK(outcome(media::read_sound_upload, mp3(190)) == "audio/mpeg");
  CHECK(outcome(media::read_sound_upload, mp3(210)) == "Sounds can be up to 5.2 seconds long.");
  CHECK(media::read_sound_upload("/dev/zero").error().text.starts_with("Couldn't read the file"));
}

}
