#pragma once

#include <cstdio>
#include <cstdlib>
#include <string>
#include <thread>

#include <doctest/doctest.h>
#include <fmt/format.h>
#include <signal.h>
#include <unistd.h>

#include "base/files.h"

namespace sound_test {

using namespace std::chrono_literals;

template <class Wanted> bool comes_true(Wanted wanted) {
  for (const auto end = std::chrono::steady_clock::now() + 20s; std::chrono::steady_clock::now() < end;) {
    if (wanted()) return true;
    std::this_thread::sleep_for(10ms);
  }
  return false;
}

// A sound server for this process and its children. At first its only loudspeaker is a file, mono at 48 kHz.
class SoundServer {
 public:
  SoundServer() {
    REQUIRE(
        files::replace(folder / "server.pa",
                       fmt::format("load-module module-pipe-sink file={0}/pipe format=float32le rate=48000 channels=1 "
                                   "use_system_clock_for_timing=yes\n"
                                   "load-module module-native-protocol-unix socket={0}/socket auth-anonymous=1\n",
                                   folder.string())));
    setenv("PULSE_SERVER", ("unix:" + (folder / "socket").string()).c_str(), 1);
    start();
  }
  ~SoundServer() {
    stop();
    unsetenv("PULSE_SERVER");
    files::remove_tree(folder);
  }

  void start() {
    for (const char* left_over : {"socket", "pipe"}) files::remove_tree(folder / left_over);
    const std::string command = fmt::format(
        "cd {} && mkfifo pipe || exit; cat pipe >heard & echo $$; HOME=$PWD XDG_CONFIG_HOME=$PWD XDG_RUNTIME_DIR=$PWD "
        "exec pulseaudio -nF server.pa --use-pid-file=no --exit-idle-time=90 2>/dev/null",
        folder.string());
    output_ = popen(command.c_str(), "r");
    REQUIRE(std::fscanf(output_, "%d", &process_) == 1);
    REQUIRE(comes_true([&] { return std::filesystem::exists(folder / "socket"); }));
  }

  void stop() {
    if (!output_) return;
    kill(process_, SIGKILL);
    pclose(std::exchange(output_, nullptr));
  }

  std::string heard() const { return files::read(folder / "heard").value_or(""); }

  // Adds a loudspeaker. Its sound can be recorded from "NAME.monitor", as from a microphone.
  void plug_in(const std::string& name, int rate = 48000) {
    shell(fmt::format("pactl load-module module-null-sink sink_name={0} rate={1} norewinds=1 >{0}.module", name, rate));
  }
  void unplug(const std::string& name) { shell(fmt::format("pactl unload-module $(cat {}.module)", name)); }

  void shell(const std::string& command) {
    REQUIRE(std::system(fmt::format("cd {} || exit; {}", folder.string(), command).c_str()) == 0);
  }

  const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-sound-" + std::to_string(getpid()));

 private:
  FILE* output_ = nullptr;
  int process_ = 0;
};

}
