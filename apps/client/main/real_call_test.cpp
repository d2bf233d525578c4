#include <csignal>
#include <cstring>

#include "calls/golive/share_sources.h"
#include "discord/testing/streams.h"
#include "platform/capture/testing/wayland_desktop.h"
#include "platform/capture/testing/x11_desktop.h"
#include "platform/sound_server_test.h"
#include "ui/call/staged_call_test.h"
#include "voice/testing/fake_devices.h"

// Runs the built programs and controls them from outside. This takes a while, and the programs must be built first, so
// ctest runs it by its name (client/real_call) and the folder's run skips it.
namespace {

using namespace std::chrono_literals;
using capture::testing::Daemon;
using toolkit::Vec2;

constexpr uint32_t RED = 0xE02020, GREEN = 0x20C040, BLUE = 0x2040E0;

const std::string PROGRAMS = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();

std::string output_of(const std::string& command) {
  FILE* const pipe = popen(command.c_str(), "re");
  std::string output;
  for (int byte; (byte = std::fgetc(pipe)) != EOF;) output += char(byte);
  pclose(pipe);
  return output;
}

bool eventually(const auto& is_so) {
  for (const auto end = std::chrono::steady_clock::now() + 90s; std::chrono::steady_clock::now() < end;) {
    if (is_so()) return true;
    std::this_thread::sleep_for(100ms);
  }
  return false;
}

// Where to click. A client in this process lays out the same scenes to find these places.
struct Places {
  Places() {
    ui::call::StagedCall stage;
    testing::SignedIn ben{stage.server, "ben"};
    const auto place = [&](testing::SignedIn& client, auto name) {
      client.screen.advance(1);
      stage.server.settle();
      const toolkit::WidgetNode* widget = client.screen.find(name);
      REQUIRE(widget);
      return widget->rect.center();
    };
    anas_lounge = place(stage.ana, "Lounge");
    bens_lounge = place(ben, "Lounge");
    close = place(ben, "Close");
    stage.enter();
    camera = place(stage.ana, toolkit::Id::of("voice_camera"));
    share = place(stage.ana, toolkit::Id::of("voice_stream"));
    for (const char* name : {"dan", "eve", "ben"}) stage.seat(name);  // the server puts the first two into the call
    discord::testing::start_stream(stage.server.world, stage.id("ben"));
    watch = stage.tile("ben").center();
    stage.ana.app.state<golive::SharePicker>().dialog = {
        .sources = std::vector<voice::ShareSource>{{"display:1", "Display"}}, .selected = "display:1"};
    stage.server.settle();
    go_live = place(stage.ana, "Go Live");
  }

  Vec2 anas_lounge, bens_lounge, camera, share, watch, go_live, close;
};

// One user's computer: a screen with room beside the window, a home folder, a microphone that hums and a loudspeaker.
class Machine {
 public:
  Machine(std::string name, int hertz, sound_test::SoundServer& sound, const std::string& server)
      : hertz(hertz), name_(std::move(name)), home_(sound.folder / name_) {
    sound.plug_in(name_ + "_mouth");
    sound.plug_in(name_ + "_ears");
    sound.shell(fmt::format("pactl load-module module-sine sink={}_mouth frequency={} >/dev/null", name_, hertz));
    files::replace(home_ / ".config/talverno/server", server);
    files::replace(home_ / ".config/talverno/prefs.json", R"({"minimize_to_tray": false})");
    // Voice isolation would take a hum for noise.
    files::replace(home_ / ".config/talverno/voice.json",
                   fmt::format(R"({{"input_device": "pulse:{0}_mouth.monitor", "output_device": "pulse:{0}_ears",
                                    "voice_isolation": false}})",
                               name_));
    client_.emplace(fmt::format("env -u WAYLAND_DISPLAY -u XDG_CONFIG_HOME -u XDG_CACHE_HOME -u XDG_DATA_HOME HOME={0} "
                                "XDG_RUNTIME_DIR={0} DBUS_SESSION_BUS_ADDRESS=disabled: '{1}/talverno'",
                                home_.string(), PROGRAMS));
  }

  void sign_in() {
    xdotool(
        "search --sync --onlyvisible --name TalVerno windowmove 0 0 mousemove 1 700");  // the keys follow the pointer
    std::this_thread::sleep_for(1s);
    for (const std::string& step :
         {"type " + name_, std::string("key Tab"), "type " + name_, std::string("key Return")})
      xdotool(step);
    REQUIRE(logs("gateway: loaded"));
  }

  void click(Vec2 at) {
    xdotool(fmt::format("mousemove {:.0f} {:.0f}", at.x, at.y));
    xdotool("click 1");
  }

  void xdotool(const std::string& step) {
    output_of(fmt::format("DISPLAY={} timeout 90 xdotool {}", display_, step));
    std::this_thread::sleep_for(500ms);
  }

  // Waits until the program logs these words, after those of the last call.
  bool logs(std::string_view words) {
    return eventually([&] {
      const size_t at = log().find(words, log_read_);
      if (at != std::string::npos) log_read_ = at + words.size();
      return at != std::string::npos;
    });
  }

  std::string log() const { return files::read(home_ / ".config/talverno/talverno.log").value_or(""); }

  bool is_hearing(const Machine& other) const {
    const std::string bytes = output_of(fmt::format(
        "parec -d {}_ears.monitor --format=float32le --rate=48000 --channels=1 --latency-msec=50 2>&- | head -c 19200",
        name_));
    std::vector<float> heard(bytes.size() / sizeof(float));
    std::memcpy(heard.data(), bytes.data(), heard.size() * sizeof(float));
    return voice::testing::strength_of(float(other.hertz), heard) > 0.1f;
  }
  bool hears(const Machine& other) const {
    return eventually([&] { return is_hearing(other); });
  }

  // Whether the screen shows an area of that colour that is larger than any button.
  bool is_seeing(uint32_t rgb) const {
    const std::string pixels =
        output_of(fmt::format("import -display {} -window root -resize 10% -depth 8 rgb:-", display_));
    int alike = 0;
    for (size_t at = 0; at + 3 <= pixels.size(); at += 3)
      alike += std::ranges::all_of(std::array{0, 1, 2}, [&](int part) {
        return std::abs(uint8_t(pixels[at + part]) - uint8_t(rgb >> (16 - 8 * part))) <= 12;
      });
    return alike > 200;
  }
  bool sees(uint32_t rgb) const {
    return eventually([&] { return is_seeing(rgb); });
  }

  void save_picture(std::string_view scene) const {
    if (const char* folder = std::getenv("PICTURES"))
      output_of(fmt::format("import -display {} -window root {}/real-{}-{}.png", display_, folder, name_, scene));
  }

  const int hertz;
  capture::testing::X11Desktop desktop{{1800, 800}};

 private:
  const std::string name_, display_ = std::getenv("DISPLAY");
  const files::Path home_;
  std::optional<Daemon> client_;
  size_t log_read_ = 0;
};

}

TEST_CASE("real call: two programs hear each other, show camera and screen, and come back after a cut" *
          doctest::skip()) {
  const Places at;
  sound_test::SoundServer sound;
  capture::testing::WaylandDesktop pipewire;
  const auto camera = pipewire.plug_in_camera("Webcam", {320, 180}, BLUE);
  Daemon server(fmt::format("'{}/chat_server' 0", PROGRAMS));
  const std::string address = server.read_line();
  Machine ana("ana", 1230, sound, address), ben("ben", 2110, sound, address);
  const auto logs = [&] { return ana.log() + ben.log(); };
  INFO(logs());
  ana.sign_in();
  ben.sign_in();

  ana.click(at.anas_lounge);
  REQUIRE(ana.logs("voice: connected"));
  ana.click(at.anas_lounge);  // a second click shows the call
  ben.click(at.bens_lounge);
  REQUIRE((ana.hears(ben) && ben.hears(ana)));
  CHECK_FALSE(ana.is_hearing(ana));

  ana.xdotool("key ctrl+shift+m");
  CHECK(eventually([&] { return !ben.is_hearing(ana) && !ben.is_hearing(ana); }));
  ana.xdotool("key ctrl+shift+m");
  CHECK(ben.hears(ana));

  ben.click(at.camera);
  CHECK(ana.sees(BLUE));
  ana.save_picture("camera");
  ben.click(at.camera);
  CHECK(eventually([&] { return !ana.is_seeing(BLUE); }));

  const uint32_t window = ben.desktop.open_window("Notes", {1290, 0, {500, 790}}, GREEN);
  ben.click(at.share);
  REQUIRE(ben.logs("go live: sources listed"));
  ben.click(at.go_live);
  REQUIRE(ben.logs("go live: live"));
  ana.click(at.watch);
  CHECK(ana.sees(GREEN));
  ben.desktop.paint(window, RED);
  CHECK(ana.sees(RED));
  ana.save_picture("stream");
  ben.save_picture("stream");

  for (const int cut : {SIGUSR1, SIGHUP}) {  // the voice server's connections, then the gateway's sessions
    CAPTURE(cut);
    server.signal(cut);
    for (Machine* machine : {&ana, &ben})
      REQUIRE((machine->logs("voice: rejoining") && machine->logs("voice: connected")));
    CHECK((ana.hears(ben) && ben.hears(ana)));
  }

  ben.click(at.close);
  CHECK(ben.logs("exited normally"));
  CHECK(eventually([&] { return !ana.is_hearing(ben); }));
}
