/*
 * Runs a whole share on a test desktop and a sound server: Ana uses the loaded engine and the
 * program's own controls, Ben a member's fake devices. Two endless players provide her voice and
 * another program's music, told apart by frequency. Ben must get the window's colours, the voice
 * and the music but not his own voice, and lose only picture and music when the window goes.
 */
#include <cstdio>
#include <cstring>

#include "platform/capture/testing/x11_desktop.h"
#include "platform/sound_server_test.h"
#include "voice/share/viewer_test.h"
#include "voice/testing/party.h"

using namespace share_test;
using namespace voice::testing;

// libpulse recycles memory among its threads through atomics of its own, which the thread sanitizer can't see.
extern "C" const char* __tsan_default_suppressions() {
  return "race:libpulsecommon";
}

namespace {

constexpr float VOICE = 1230, MUSIC = 3510;

// A command that plays the tone until the sound server ends.
std::string player(const sound_test::SoundServer& sound, const std::string& sink, float hertz) {
  // Both frequencies are whole numbers, so one second holds whole periods and the file can be
  // repeated without a click.
  std::vector<float> second(SAMPLE_RATE);
  const Signal signal = tone(hertz, 0.15f);
  for (size_t at = 0; at < second.size(); ++at) second[at] = signal(double(at) / SAMPLE_RATE);
  const files::Path file = sound.folder / (sink + ".raw");
  REQUIRE(files::replace(file, {reinterpret_cast<const char*>(second.data()), second.size() * sizeof(float)}));
  return fmt::format("(while cat {}; do :; done | pacat -d {} --format=float32le --rate=48000 --channels=1 "
                     "--latency-msec=200) >/dev/null 2>&1",
                     file.string(), sink);
}

bool has_just_played(const sound_test::SoundServer& sound, float hertz) {
  std::vector<float> end(SAMPLE_RATE / 10);
  const std::string heard = sound.heard();
  const size_t samples = heard.size() / sizeof(float);
  // With less than a tenth of a second recorded there is nothing to judge yet, and the subtraction
  // below would wrap around.
  if (samples < end.size()) return false;
  std::memcpy(end.data(), heard.data() + (samples - end.size()) * sizeof(float), end.size() * sizeof(float));
  return strength_of(hertz, end) > 0.075f;
}

}

TEST_CASE("desktop: the module shares a real window with other programs' sound, and never with the call's") {
  constexpr uint64_t STREAM = 301;
  sound_test::SoundServer sound;
  capture::testing::X11Desktop desktop({640, 360});
  const uint32_t window = desktop.open_window("Shared", {10, 10, {320, 180}}, RED);
  sound.plug_in("mouth");
  sound.plug_in("desk");
  FILE* const mouth = popen(player(sound, "mouth", VOICE).c_str(), "r");
  sound.shell(player(sound, "desk", MUSIC) + " &");  // its shell ends, so it is no child of ours

  VoiceServer server;
  Member ana(server, 1), ben(server, 2);  // Ana's call comes from the loaded engine
  // The loaded engine works with the program's controls, not with those of the member `ana`, so
  // they are set before it makes a call.
  controls().set_server(server.address(), "a test");
  controls().apply({.input_device = "pulse:mouth.monitor", .output_device = "pulse:fifo_output"});
  ana.call = engine().value()->make_call({}, [] {});
  ana.join();
  ben.join();
  CHECK(ben.hears({VOICE}));
  CHECK(eventually([&] { return has_just_played(sound, ben.voice()); }));

  const Events sent;
  const auto stream = ana.go_live(STREAM, sent, fmt::format("window:{}", window));
  const auto view = ben.watch(STREAM, Events());
  const auto shows = [](VideoFeed& feed, uint32_t rgb) {
    return eventually([&] {
      const auto picture = feed.latest();
      return picture && is_near(rgb_at(*picture, picture->width / 2, picture->height / 2), rgb);
    });
  };
  CHECK(shows(*view, RED));
  desktop.paint(window, GREEN);
  CHECK(shows(*view, GREEN));
  CHECK(shows(*stream, GREEN));
  CHECK(ben.hears({VOICE, MUSIC}));
  // Ben's voice comes out of Ana's speaker while the desktop's sound is shared, so he would hear
  // himself if the call weren't left out.
  CHECK(ben.loudest_ever(ben.voice()) < 0.04f);

  desktop.destroy(window);
  CHECK(sent.end() == "The selected screen or window stopped sharing");
  CHECK(ben.stops_hearing(MUSIC));
  CHECK(ben.hears({VOICE}));

  ana.leave();
  loaded_engine()->finish(std::chrono::minutes(1));
  // These controls belong to the program and outlive the case, so they are put back to the
  // defaults.
  controls().apply({});
  // pclose() waits for the player, which plays until the sound server ends, so the server has to
  // stop first.
  sound.stop();
  pclose(mouth);
  CHECK(server.complaints().empty());
}
