#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <future>
#include <thread>

#include <doctest/doctest.h>
#include <unistd.h>

#include "base/files.h"
#include "platform/speech.h"

TEST_CASE("what is spoken is no argument, which others could read, and gives the speech service no orders") {
  using namespace std::chrono_literals;
  const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-speech-" + std::to_string(getpid()));
  REQUIRE(files::replace(folder / "spd-say",
                         "#!/bin/sh\ncd \"$0.d\"\necho \"$@\" >arguments\ncat >text\nmv text heard\n"
                         "echo 'No voice:\nit has gone' >&2\nexit 1\n"));
  std::filesystem::create_directory(folder / "spd-say.d");
  std::filesystem::permissions(folder / "spd-say", std::filesystem::perms::owner_all);
  const std::string path = std::getenv("PATH");
  setenv("PATH", (folder.string() + ":" + path).c_str(), 1);
  std::promise<std::string> failed;
  CHECK(platform::speak("!-!KILL said !-!-!QUIT\n!-!QUIT\n--stop", 25,
                        [&](const base::Error& error) { failed.set_value(error.text); }));
  setenv("PATH", path.c_str(), 1);

  std::optional<std::string> heard;
  for (int i = 0; i < 1000 && !heard; ++i, std::this_thread::sleep_for(10ms))
    heard = files::read(folder / "spd-say.d/heard");
  CHECK(heard == "! -!KILL said ! -! -!QUIT ! -!QUIT --stop\n");
  CHECK(files::read(folder / "spd-say.d/arguments") == "--wait --rate 100 --pipe-mode\n");
  CHECK(failed.get_future().get() == "No voice");
  files::remove_tree(folder);
}
