#include <cstdlib>
#include <filesystem>
#include <thread>

#include <doctest/doctest.h>
#include <fmt/format.h>
#include <unistd.h>

#include "base/files.h"
#include "platform/capture/testing/daemon.h"
#include "platform/capture/testing/x_server.h"

// The built program under the Orca screen reader, where that is installed: client_tests --no-skip -tc="real reader*".
namespace {

using namespace std::chrono_literals;
using capture::testing::Daemon;

const std::filesystem::path PROGRAMS = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();

// The speech server has no voice, and its sound goes nowhere, so no sound card is needed.
constexpr char SILENT[] = "pcm.!default { type null }\nctl.!default { type null }\n";
constexpr char VOICELESS[] = R"(AudioOutputMethod "alsa"
AddModule "dummy" "sd_dummy" ""
DefaultModule dummy
Timeout 5
)";

constexpr char SESSION[] = R"(
gdbus call --session --dest org.a11y.Bus --object-path /org/a11y/bus --method org.freedesktop.DBus.Properties.Set \
  org.a11y.Status IsEnabled '<true>'
orca --replace --debug-file "$HOME/orca.log" &
until grep -qa 'SPEECH OUTPUT' "$HOME/orca.log"; do sleep 0.2; done
"$1" --demo &
while [ -e "$0" ]; do sleep 0.2; done
fusermount -u "$HOME/run/doc"
kill 0
)";

class Orca {
 public:
  Orca() {
    std::filesystem::create_directories(home_ / "run");
    std::filesystem::permissions(home_ / "run", std::filesystem::perms::owner_all);
    files::replace(home_ / ".config/speech-dispatcher/speechd.conf", VOICELESS);
    files::replace(home_ / ".asoundrc", SILENT);
    files::replace(home_ / "session", SESSION);
    session_.emplace(fmt::format(
        "env -u WAYLAND_DISPLAY -u XDG_CONFIG_HOME -u XDG_CACHE_HOME -u XDG_DATA_HOME -u AT_SPI_BUS_ADDRESS "
        "HOME={0} XDG_RUNTIME_DIR={0}/run DISPLAY={1} setsid dbus-run-session -- bash {0}/session {2}",
        home_.string(), display_, (PROGRAMS / "talverno").string()));
  }
  ~Orca() {
    std::error_code ignored;
    std::filesystem::remove(home_ / "session", ignored);  // this ends the session
    session_.reset();
    std::filesystem::remove_all(home_, ignored);
  }

  void key(const std::string& keys) {
    REQUIRE(std::system(fmt::format("DISPLAY={} timeout 60 xdotool {} >/dev/null 2>&1", display_, keys).c_str()) == 0);
  }

  // Waits until the reader says these words, after those of the last call.
  bool says(const std::string& words) {
    for (const auto end = std::chrono::steady_clock::now() + 90s; std::chrono::steady_clock::now() < end;) {
      const std::string log = files::read(home_ / "orca.log").value_or("");
      for (size_t at = heard_; (at = log.find("SPEECH OUTPUT: '", at)) != log.npos; ++at) {
        const std::string_view line = std::string_view(log).substr(at, log.find('\n', at) - at);
        if (!line.contains(words)) continue;
        heard_ = at + line.size();
        return true;
      }
      std::this_thread::sleep_for(100ms);
    }
    return false;
  }

 private:
  const std::filesystem::path home_ = std::filesystem::temp_directory_path() / fmt::format("orca-{}", getpid());
  const capture::testing::XServer screen_{"-screen 0 1280x800x24"};
  const std::string display_ = std::getenv("DISPLAY");
  std::optional<Daemon> session_;
  size_t heard_ = 0;
};

}

TEST_CASE("real reader: Orca speaks the window, what is typed, and each stop of Tab" * doctest::skip()) {
  if (std::system("command -v orca >/dev/null 2>&1") != 0) {
    MESSAGE("skipped: Orca isn't installed");
    return;
  }
  Orca orca;
  REQUIRE(orca.says("Message #general"));
  orca.key("type x");
  CHECK(orca.says("x"));
  orca.key("key Tab");
  CHECK(orca.says("Open GIF picker"));
}
