#include "app/account/account_switch.h"
#include "app/navigation.h"
#include "app/sounds.h"
#include "app/toasts.h"
#include "backend/commands/voice.h"
#include "backend/link.h"
#include "calls/camera.h"
#include "calls/connection.h"
#include "calls/golive/golive.h"
#include "calls/preferences.h"
#include "discord/testing/edits.h"
#include "discord/testing/voice_states.h"
#include "local/data_folders.h"
#include "media/decoding/call_video.h"
#include "media/decoding/processes_test.h"
#include "platform/capture/testing/wayland_desktop.h"
#include "platform/capture/testing/x11_desktop.h"
#include "platform/sound_server_test.h"
#include "testing/signed_in.h"
#include "ui/settings/window.h"
#include "voice/call/controls.h"
#include "voice/call/engine.h"
#include "voice/testing/voice_server.h"

namespace {

using namespace discord::testing;
using json::object, voice_call::current, voice_call::is_connected;

// Whole clients with the real engine, and a voice server behind the chat server.
struct WholeCall {
  WholeCall() {
    voice::controls().open_decoder_process = decoding::open_call_video;
    server.world.state<VoiceRooms>() = {
        .admit =
            [this](uint64_t room, uint64_t group, uint64_t user, std::string session) {
              const auto [token, endpoint] = voices.admit(room, group, user, std::move(session));
              return VoiceRooms::Pass{token, endpoint};
            },
        .dismiss = [this](uint64_t room, uint64_t user) { voices.dismiss(room, user); }};
  }

  ~WholeCall() {
    for (testing::SignedIn* client : {&ana, &ben}) voice_call::leave_voice(client->app);
    server.settle();
    if (voice::Engine* engine = voice::loaded_engine()) engine->finish(std::chrono::minutes(1));
    CHECK(voices.complaints().empty());
  }

  const VoiceState* state_of(std::string_view name) { return voice_state_of(server.world, server.person(name).id); }

  void ben_joins() {
    ben.click("Lounge");
    REQUIRE(server.until([&] { return is_connected(ben.app); }));
  }

  void give_both_a_humming_microphone() {
    sound.plug_in("mouth");
    sound.shell("pactl load-module module-sine sink=mouth frequency=440 >/dev/null");
    for (testing::SignedIn* client : {&ana, &ben}) {
      auto& wanted = client->app.state<prefs::VoicePrefs>();
      wanted.input_device = "pulse:mouth.monitor";
      wanted.output_device = "pulse:fifo_output";
      wanted.voice_isolation = false;  // it would take a hum for noise
      wanted.sounds = false;
      prefs::apply_voice(client->app);
    }
  }

  bool ben_is_told(std::string_view start) {
    return server.until([&] {
      return std::ranges::any_of(ben.app.state<app::Toasts>().list,
                                 [&](const app::Toast& toast) { return toast.text.shown().starts_with(start); });
    });
  }

  sound_test::SoundServer sound;
  voice::testing::VoiceServer voices;
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
};

}

TEST_CASE_FIXTURE(WholeCall, "whole call: one rings, the other picks up, and a reload hangs up") {
  const auto ring_tone = data_folders::sounds(server.world.address) / "call_ringing.mp3";
  std::filesystem::create_directories(ring_tone.parent_path());
  sound.shell("ffmpeg -v error -f lavfi -i sine=660:duration=0.3 -f wav " + ring_tone.string());
  app::prefetch_cues(ben.app);
  const auto opened =
      server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", json::list({server.person("ben").id})}}));
  server.settle();
  app::open_view(ana.app, {}, id_of(opened.body["id"]));
  ana.click("Start Voice Call");
  REQUIRE(server.until([&] { return ben.screen.painted("Incoming Call…"); }));
  CHECK(server.until([&] { return sound.heard().find_first_not_of('\0') != std::string::npos; }));
  files::remove_tree(ring_tone);
  ben.click("Join Call");
  REQUIRE(server.until([&] { return is_connected(ben.app); }));
  CHECK(current(ben.app)->encrypted);

  app::reload_account(ben.app);
  CHECK(server.until([&] { return !state_of("ben") && voices.counts().left == 1; }));
  CHECK(is_connected(ana.app));
}

TEST_CASE_FIXTURE(WholeCall, "whole call: who is moved stays connected, and muting doesn't move them back") {
  const Snowflake porch = add_channel(server.world, server.guild(KITCHEN), object({{"name", "Porch"}, {"type", 2}})).id;
  ben_joins();
  const uint64_t first = current(ben.app)->attempt;

  server.ask("ana", "PATCH", "/guilds/100/members/" + to_string(server.person("ben").id),
             object({{"channel_id", porch}}));
  REQUIRE(server.until([&] { return is_connected(ben.app) && current(ben.app)->attempt != first; }));
  ben.click("Mute");
  CHECK(state_of("ben")->flags["self_mute"].boolean());
  CHECK(state_of("ben")->channel == porch);
}

TEST_CASE_FIXTURE(WholeCall,
                  "whole call: a camera that went off with its line isn't shown as on to those whom one is moved to") {
  const Snowflake porch = add_channel(server.world, server.guild(KITCHEN), object({{"name", "Porch"}, {"type", 2}})).id;
  capture::testing::WaylandDesktop desktop;
  const auto webcam = desktop.plug_in_camera("Webcam", {320, 180}, 0x2040E0);
  ben_joins();
  ben.click("Camera");
  REQUIRE(server.until([&] { return state_of("ben")->flags["self_video"].boolean(); }));
  voices.cut(server.person("ben").id.value, 4000);
  REQUIRE(server.until([&] { return !is_connected(ben.app); }));
  server.ask("ana", "PATCH", "/guilds/100/members/" + to_string(server.person("ben").id),
             object({{"channel_id", porch}}));
  REQUIRE(server.until([&] { return is_connected(ben.app); }));
  CHECK(state_of("ben")->channel == porch);
  CHECK_FALSE(state_of("ben")->flags["self_video"].boolean());
}

TEST_CASE_FIXTURE(WholeCall, "whole call: a camera goes off before its user asks for another seat") {
  capture::testing::WaylandDesktop desktop;
  const auto webcam = desktop.plug_in_camera("Webcam", {320, 180}, 0x2040E0);
  ben_joins();
  ben.click("Camera");
  REQUIRE(server.until([&] { return state_of("ben")->flags["self_video"].boolean(); }));
  send_command(ben.app.link(), backend::commands::UpdateVoiceState{KITCHEN, current(ben.app)->channel});
  CHECK(server.until([&] { return !state_of("ben")->flags["self_video"].boolean(); }));
  CHECK(server.until([&] { return !camera::is_on(ben.app); }));
}

TEST_CASE_FIXTURE(WholeCall,
                  "whole call: a user whom a moderator has muted sends nothing, though the server would pass it on") {
  give_both_a_humming_microphone();
  ben_joins();
  ana.click("Lounge");
  const Snowflake muted = server.person("ben").id;
  REQUIRE(server.until([&] { return voice_call::is_speaking(ana.app, muted); }));
  server.ask("ana", "PATCH", "/guilds/100/members/" + to_string(muted), object({{"mute", true}}));
  CHECK(server.until([&] { return !voice_call::is_speaking(ana.app, muted); }));
}

TEST_CASE_FIXTURE(WholeCall, "whole call: nothing is heard of a user who joins muted, even while their window hangs") {
  give_both_a_humming_microphone();
  for (testing::SignedIn* client : {&ana, &ben}) client->click("Mute");
  ana.click("Lounge");
  REQUIRE(server.until([&] { return is_connected(ana.app); }));
  ben.click("Lounge");
  REQUIRE(sound_test::comes_true([&] { return voices.counts().commits > 0; }));  // both have the keys
  std::this_thread::sleep_for(std::chrono::milliseconds(500));
  CHECK(voices.counts().audio_packets == 0);
}

TEST_CASE_FIXTURE(WholeCall, "whole call: a person whom the user doesn't want to hear is silent after a reload, too") {
  give_both_a_humming_microphone();
  const Snowflake muted = server.person("ben").id;
  prefs::set_locally_muted(ana.app, muted, true);
  ana.click("Mute");  // ben's client has the same loudspeaker
  app::reload_account(ana.app);
  ben_joins();
  ana.click("Lounge");
  REQUIRE(server.until([&] { return voice_call::is_speaking(ana.app, muted); }));
  const auto is_heard = [&] { return sound.heard().find_first_not_of('\0') != std::string::npos; };
  CHECK_FALSE(server.until(is_heard, std::chrono::seconds(1)));
  prefs::set_locally_muted(ana.app, muted, false);
  CHECK(server.until(is_heard));
}

TEST_CASE_FIXTURE(WholeCall, "whole call: a camera that is unplugged goes off, on trial and in the call") {
  capture::testing::WaylandDesktop desktop;
  auto webcam = desktop.plug_in_camera("Webcam", {320, 180}, 0x2040E0);
  ben_joins();
  SUBCASE("on trial") {
    ui::settings::open(ben.app, "VOICE");
    server.settle();
    ben.click("Video");
    ben.screen.advance(1);
    ben.click("Test Video");
    REQUIRE(server.until([&] { return camera::update_test_preview(ben.app).has_value(); }));
    webcam.reset();
    CHECK(server.until([&] { return ben.screen.painted("Your camera stopped. It may have been unplugged."); }));
    CHECK_FALSE(camera::is_testing(ben.app));
  }
  SUBCASE("before it is turned on, until it is back") {
    ben.app.state<prefs::VoicePrefs>().always_preview_video = true;
    ben.click("Camera");
    REQUIRE(server.until([&] { return camera::update_test_preview(ben.app).has_value(); }));
    webcam.reset();
    CHECK(server.until([&] { return ben.screen.painted("Your camera stopped. It may have been unplugged."); }));
    webcam = desktop.plug_in_camera("Webcam", {320, 180}, 0x2040E0);
    CHECK(server.until([&] { return camera::update_test_preview(ben.app).has_value(); }));
  }
  SUBCASE("in the call") {
    ben.click("Camera");
    REQUIRE(server.until([&] { return state_of("ben")->flags["self_video"].boolean(); }));
    webcam.reset();
    CHECK(ben_is_told("Your camera stopped"));
    CHECK(server.until([&] { return !state_of("ben")->flags["self_video"].boolean(); }));
    CHECK((is_connected(ben.app) && !camera::is_on(ben.app)));
  }
}

TEST_CASE_FIXTURE(WholeCall, "whole call: of two cameras, the chosen one films") {
  capture::testing::WaylandDesktop desktop;
  const auto red = desktop.plug_in_camera("Red", {320, 180}, 0xE02040);
  const auto blue = desktop.plug_in_camera("Blue", {320, 180}, 0x2040E0);
  ben_joins();
  ben.click("Camera");
  for (const voice::ShareSource& chosen : voice::loaded_engine()->cameras().value()) {
    CAPTURE(chosen.name);
    camera::choose_camera(ben.app, chosen);
    CHECK(server.until([&] {
      const auto& feed = ben.app.state<camera::Camera>().feed;
      const auto picture = feed ? feed->latest() : std::nullopt;
      return picture && (picture->rgba[0] > picture->rgba[2]) == (chosen.name == "Red");
    }));
  }
}

TEST_CASE_FIXTURE(WholeCall, "whole call: a stream is as small and as silent as its user wants") {
  capture::testing::X11Desktop desktop({640, 360});
  sound.shell("pacat --format=s16le </dev/urandom >/dev/null 2>&1 &");  // its shell ends, so it is no child of ours
  for (testing::SignedIn* client : {&ana, &ben}) client->click("Mute");
  ana.click("Lounge");
  ben_joins();
  const auto screen = voice::loaded_engine()->share_sources().value().front();
  for (const bool with_audio : {true, false}) {
    golive::start_streaming(ben.app, {.source = screen, .height = 180, .with_audio = with_audio});
    REQUIRE(server.until([&] { return ben.app.state<golive::Streams>().own.value().live; }));
    const uint64_t before = voices.counts().audio_packets;
    golive::watch_stream(ana.app, server.person("ben").id, LOUNGE);
    const auto pictures = [&] {
      const golive::WatchedStream* stream = golive::find_watched(ana.app, server.person("ben").id);
      const auto picture = stream && stream->handle ? stream->handle->latest() : std::nullopt;
      if (picture) CHECK(picture->height == 180);
      return picture.has_value();
    };
    REQUIRE(server.until(pictures));
    const auto is_heard = [&] { return voices.counts().audio_packets > before; };
    CHECK(server.until(is_heard, std::chrono::seconds(with_audio ? 20 : 1)) == with_audio);
  }
}

TEST_CASE_FIXTURE(WholeCall, "whole call: the desktop gets back what its picker granted, however sharing ends") {
  capture::testing::WaylandDesktop desktop;
  const auto window = desktop.cast_window({320, 180}, 0x20C040);
  setenv("WAYLAND_DISPLAY", "wayland-test", 1);
  ben_joins();
  ben.click("Stream");  // which the user refuses
  CHECK(server.until([&] { return !golive::go_live_dialog(ben.app); }));

  desktop.answer_picker(window->node());
  ben.click("Stream");
  CHECK(server.until([&] { return share_choice(*golive::go_live_dialog(ben.app)).has_value(); }));
  unsetenv("WAYLAND_DISPLAY");
  CHECK(desktop.is_sharing());
  SUBCASE("cancelled") {
    ben.click("Cancel");
  }
  SUBCASE("logged out while live") {
    ben.click("Go Live");
    REQUIRE(server.until([&] { return ben.app.state<golive::Streams>().own.value().live; }));
    app::log_out(ben.app);
  }
  CHECK(server.until([&] { return !desktop.is_sharing(); }));
}

TEST_CASE_FIXTURE(WholeCall, "whole call: a sound server that dies is told of, and the call waits for it") {
  ben_joins();
  sound.shell("timeout 20 sh -c 'until pactl list short sink-inputs | grep -q .; do sleep 0.05; done'");
  sound.stop();
  CHECK(ben_is_told("Your speaker is gone"));
  sound.start();
  CHECK(server.until([&] { return !voice::controls().lacks_speaker; }));
  CHECK(is_connected(ben.app));
}

TEST_CASE_FIXTURE(WholeCall,
                  "whole call: if the decoder of somebody's camera ends, their picture comes back by itself") {
  capture::testing::WaylandDesktop desktop;
  const auto webcam = desktop.plug_in_camera("Webcam", {320, 180}, 0x2040E0);
  ana.click("Lounge");
  ben_joins();
  ben.click("Camera");
  const auto newest = [&] {
    const auto& frames = ana.app.state<camera::RemoteCameras>().frames;
    const auto picture = frames ? frames->latest(server.person("ben").id.value) : std::nullopt;
    return picture ? picture->number : 0;
  };
  REQUIRE(server.until([&] { return newest() > 3; }));
  const uint64_t call = current(ana.app)->attempt, last = newest();
  const auto ended = decoding::testing::children_of(getpid());
  CHECK_FALSE(ended.empty());
  for (const pid_t decoder : ended) kill(decoder, SIGKILL);
  CHECK(server.until([&] { return newest() > last + 3; }));
  CHECK((is_connected(ana.app) && current(ana.app)->attempt == call));
}
