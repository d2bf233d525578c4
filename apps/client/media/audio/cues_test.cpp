#include <cstdlib>
#include <thread>

#include <doctest/doctest.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "base/files.h"
#include "media/audio/cues.h"
#include "platform/sound_server_test.h"
#include "voice/call/controls.h"

TEST_CASE("the cues that the folder lacks are downloaded, each once") {
  char name[] = "/tmp/cues-XXXXXX";
  const std::filesystem::path folder = mkdtemp(name);
  const auto all = audio::SoundPlayer().prefetch_cues(folder);
  REQUIRE(all.size() == 15);
  CHECK(audio::cue_for_address(all[4]) == audio::SoundCue::OwnJoin);
  CHECK(audio::cue_for_address(all.back()) == audio::SoundCue::Message);
  CHECK_FALSE(audio::cue_for_address("https://example.org/a.mp3"));

  audio::SoundPlayer of_a_poor_server;
  of_a_poor_server.note_absent(all[4]);
  CHECK(of_a_poor_server.prefetch_cues(folder).size() == 14);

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

TEST_CASE("a cue whose file was deleted is asked for again") {
  const std::filesystem::path folder = mkdtemp(std::string("/tmp/cues-XXXXXX").data());
  files::replace(folder / "mute.mp3", std::string(257, 'x'));
  audio::SoundPlayer player;
  const size_t missing = player.prefetch_cues(folder).size();
  std::filesystem::remove_all(folder);
  player.play_cue(audio::SoundCue::Mute, 1);
  for (int tries = 0; tries < 2000 && player.prefetch_cues(folder).size() == missing; ++tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  CHECK(player.prefetch_cues(folder).size() == missing + 1);
}

namespace {

// A sound server that never answers.
struct DeafServer {
  const std::filesystem::path folder = mkdtemp(std::string("/tmp/cues-XXXXXX").data());
  const int socket = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);

  explicit DeafServer(bool listens = true) {
    sockaddr_un address{.sun_family = AF_UNIX};
    (folder / "socket").string().copy(address.sun_path, sizeof address.sun_path - 1);
    REQUIRE(bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0);
    if (listens) begin();
    setenv("PULSE_SERVER", ("unix:" + (folder / "socket").string()).c_str(), 1);
  }
  void begin() const { REQUIRE(listen(socket, 1000) == 0); }
  ~DeafServer() {
    close(socket);
    unsetenv("PULSE_SERVER");
    std::filesystem::remove_all(folder);
  }
};

int playing_cues() {
  int count = 0;
  for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task"))
    count += files::read(thread.path() / "comm") == "talverno-cue\n";
  return count;
}

}

TEST_CASE("a flood of messages is one sound until that has been heard for a moment") {
  const DeafServer server;
  audio::SoundPlayer player;
  player.load_cue(audio::SoundCue::Message, std::make_shared<const std::string>("a sound"));
  for (int i = 0; i < 100; ++i) player.play_cue(audio::SoundCue::Message, 1);
  for (int tries = 0; tries < 2000 && !playing_cues(); ++tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  CHECK(playing_cues() == 1);
}

TEST_CASE("a cue comes from the chosen speaker, as loud as the user wants") {
  sound_test::SoundServer speaker;
  speaker.plug_in("desk");
  speaker.shell("pactl set-default-sink desk");
  voice::controls().apply({.output_device = "pulse:fifo_output"});
  speaker.shell("ffmpeg -v error -f lavfi -i sine=duration=1 mute.mp3");
  audio::SoundPlayer player;
  player.prefetch_cues(speaker.folder);
  player.play_cue(audio::SoundCue::Mute, 0.5f);
  const auto loudest = [&] {
    const std::string heard = speaker.heard();
    std::vector<float> samples(heard.size() / sizeof(float));
    std::memcpy(samples.data(), heard.data(), samples.size() * sizeof(float));
    return samples.empty() ? 0 : std::ranges::max(samples);
  };
  CHECK(sound_test::comes_true([&] { return loudest() > 0.03f; }));
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  CHECK(loudest() < 0.06f);  // it would be 0.084 by itself
  voice::controls().apply({});
}

TEST_CASE("a ring that found no sound device is heard once there is one") {
  DeafServer server(false);
  const std::string file = server.folder / "call_ringing.mp3";
  REQUIRE(std::system(("ffmpeg -v error -f lavfi -i sine=duration=1 " + file).c_str()) == 0);
  audio::SoundPlayer player;
  player.prefetch_cues(server.folder);
  player.set_looping_cue(audio::SoundCue::CallRinging, 1);
  std::this_thread::sleep_for(std::chrono::milliseconds(300));

  server.begin();

  pollfd caller{server.socket, POLLIN, 0};
  CHECK(poll(&caller, 1, 20'000) == 1);
}
