#include <cstdlib>

#include <doctest/doctest.h>
#include <fmt/format.h>
#include <unistd.h>

#include "base/files.h"
#include "media/audio/soundboard_sound.h"
#include "media/audio/speaker.h"

TEST_CASE("a soundboard sound is read from each kind of file, and one that is too long is cut") {
  struct Case {
    const char* encoding;
    int seconds, heard_seconds;
  };
  const auto file = std::filesystem::temp_directory_path() / fmt::format("talverno-soundboard-{}", getpid());
  for (const Case& kind : {Case{"-f mp3", 2, 2}, {"-f ogg -c libvorbis", 2, 2}, {"-f ogg -c libopus", 12, 10}}) {
    INFO(std::string(kind.encoding));
    const std::string command = fmt::format("ffmpeg -v error -y -f lavfi -i sine=duration={} {} {}", kind.seconds,
                                            kind.encoding, file.string());
    REQUIRE(std::system(command.c_str()) == 0);
    const auto sound = audio::decode_soundboard_sound(files::read(file).value());
    REQUIRE(sound);
    CHECK(double(sound->samples.size()) / sound->form.rate / sound->form.channels ==
          doctest::Approx(kind.heard_seconds).epsilon(0.05));
  }
  files::remove_tree(file);
  CHECK_FALSE(audio::decode_soundboard_sound("OggS, and then no sound"));
}

TEST_CASE("a sound far beyond full scale is no louder at the volume that somebody has chosen for it") {
  std::vector<float> samples{100, -100, 0.5f, NAN};
  audio::apply_volume(samples, 0.25f);
  CHECK(samples == std::vector<float>{0.25f, -0.25f, 0.125f, 0});
  audio::apply_volume(samples = {100, 0.25f}, 2);
  CHECK(samples == std::vector<float>{1, 0.5f});
}
