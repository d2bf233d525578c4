#include <cstdio>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include <doctest/doctest.h>
#include <fmt/format.h>
#include <signal.h>
#include <unistd.h>

#include "base/files.h"
#include "platform/sound_output.h"

using namespace std::chrono_literals;

namespace {

constexpr int RATE = 48000;

template <class Wanted> bool comes_true(Wanted wanted) {
  for (const auto end = std::chrono::steady_clock::now() + 10s; std::chrono::steady_clock::now() < end;) {
    if (wanted()) return true;
    std::this_thread::sleep_for(10ms);
  }
  return false;
}

// A sound server whose only loudspeaker is a file.
class SoundServer {
 public:
  SoundServer() {
    REQUIRE(
        files::replace(folder_ / "server.pa",
                       fmt::format("load-module module-pipe-sink file={0}/pipe format=float32le rate={1} channels=1 "
                                   "use_system_clock_for_timing=yes\n"
                                   "load-module module-native-protocol-unix socket={0}/socket auth-anonymous=1\n",
                                   folder_.string(), RATE)));
    const std::string command = fmt::format(
        "cd {} && mkfifo pipe || exit; cat pipe >heard & echo $$; HOME=$PWD XDG_CONFIG_HOME=$PWD XDG_RUNTIME_DIR=$PWD "
        "exec pulseaudio -nF server.pa --exit-idle-time=20 2>/dev/null",
        folder_.string());
    output_ = popen(command.c_str(), "r");
    REQUIRE(std::fscanf(output_, "%d", &process_) == 1);
    setenv("PULSE_SERVER", ("unix:" + (folder_ / "socket").string()).c_str(), 1);
  }
  ~SoundServer() {
    stop();
    unsetenv("PULSE_SERVER");
    files::remove_tree(folder_);
  }

  bool listens() const { return std::filesystem::exists(folder_ / "socket"); }
  std::string heard() const { return files::read(folder_ / "heard").value_or(""); }

  void stop() {
    if (!output_) return;
    kill(process_, SIGKILL);
    pclose(std::exchange(output_, nullptr));
  }

 private:
  files::Path folder_ = std::filesystem::temp_directory_path() / ("talverno-sound-" + std::to_string(getpid()));
  FILE* output_ = nullptr;
  int process_ = 0;
};

}

TEST_CASE("what is written reaches the loudspeaker, and a server that has gone is an error") {
  SoundServer server;
  REQUIRE(comes_true([&] { return server.listens(); }));
  const auto output = sound_output::open(RATE, 1, "Test");
  REQUIRE_MESSAGE(output, output.error().text);

  const std::vector<float> tone(RATE / 4, 0.25f);
  CHECK((*output)->write(tone));
  const std::string_view some_of_it(reinterpret_cast<const char*>(tone.data()), 400);
  CHECK(comes_true([&] { return server.heard().contains(some_of_it); }));

  server.stop();
  CHECK_FALSE((*output)->write(tone));
}
