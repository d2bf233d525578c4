#include "app/account/account_switch.h"
#include "app/navigation.h"
#include "app/sounds.h"
#include "calls/connection.h"
#include "discord/testing/edits.h"
#include "discord/testing/voice_states.h"
#include "local/data_folders.h"
#include "platform/sound_server_test.h"
#include "testing/signed_in.h"
#include "voice/call/engine.h"
#include "voice/testing/voice_server.h"

namespace {

using namespace discord::testing;
using json::object, voice_call::current, voice_call::is_connected;

// Whole clients with the real engine, and a voice server behind the chat server.
struct WholeCall {
  WholeCall() {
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

  sound_test::SoundServer sound;
  voice::testing::VoiceServer voices;
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
};

}

TEST_CASE_FIXTURE(WholeCall, "whole call: one rings, the other picks up, and a reload hangs up") {
  const auto ring_tone = data_folders::cache() / "sounds/call_ringing.mp3";
  std::filesystem::create_directories(ring_tone.parent_path());
  sound.shell("ffmpeg -v error -f lavfi -i sine=660:duration=0.3 -f wav " + ring_tone.string());
  app::prefetch_cues(ben.app);
  files::remove_tree(ring_tone);
  const auto opened =
      server.ask("ana", "POST", "/users/@me/channels", object({{"recipients", json::list({server.person("ben").id})}}));
  server.settle();
  app::open_view(ana.app, {}, id_of(opened.body["id"]));
  ana.click("Start Voice Call");
  REQUIRE(server.until([&] { return ben.screen.painted("Incoming Call…"); }));
  CHECK(server.until([&] { return sound.heard().find_first_not_of('\0') != std::string::npos; }));
  ben.click("Join Call");
  REQUIRE(server.until([&] { return is_connected(ben.app); }));
  CHECK(current(ben.app)->encrypted);

  app::reload_account(ben.app);
  CHECK(server.until([&] { return !state_of("ben") && voices.counts().left == 1; }));
  CHECK(is_connected(ana.app));
}

TEST_CASE_FIXTURE(WholeCall, "whole call: who is moved stays connected, and muting doesn't move them back") {
  const Snowflake porch = add_channel(server.world, server.guild(KITCHEN), object({{"name", "Porch"}, {"type", 2}})).id;
  ben.click("Lounge");
  REQUIRE(server.until([&] { return is_connected(ben.app); }));
  const uint64_t first = current(ben.app)->attempt;

  server.ask("ana", "PATCH", "/guilds/100/members/" + to_string(server.person("ben").id),
             object({{"channel_id", porch}}));
  REQUIRE(server.until([&] { return is_connected(ben.app) && current(ben.app)->attempt != first; }));
  ben.click("Mute");
  CHECK(state_of("ben")->flags["self_mute"].truth());
  CHECK(state_of("ben")->channel == porch);
}
