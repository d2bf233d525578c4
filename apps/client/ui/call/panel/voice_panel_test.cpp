#include <cstdlib>

#include <doctest/doctest.h>

#include "app/navigation.h"
#include "app/settings/plugins.h"
#include "discord/testing/voice_states.h"
#include "style/palette.h"
#include "testing/seated.h"
#include "ui/call/panel/ping_chart.h"
#include "ui/call/panel/voice_panel.h"
#include "voice/call/controls.h"

namespace {

using namespace discord::testing;
using namespace std::chrono_literals;
using namespace ui::call;
using toolkit::Colour;

struct Lounge {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  voice_call::VoiceCall& call = testing::seat(server, ana, LOUNGE);

  std::optional<Colour> colour_of(std::string_view text) {
    server.settle();
    for (const auto& shown : ana.screen.texts())
      if (shown.text == text) return shown.colour;
    return {};
  }
};

}

TEST_CASE_FIXTURE(Lounge, "the voice panel tells how the connection fares") {
  constexpr Colour YELLOW{240, 178, 50, 255}, RED{242, 63, 67, 255};
  CHECK(colour_of("Voice Connected") == palette::GREEN);
  for (const auto& [ping, colour] : {std::pair(149, palette::GREEN), {150, YELLOW}, {299, YELLOW}, {300, RED}}) {
    call.last_ping = ping;
    CHECK(colour_of("Voice Connected") == colour);
  }
  voice::controls().lacks_microphone = true;
  CHECK(colour_of("No Microphone") == RED);
  voice::controls().lacks_microphone = false;
  call.is_cut_off = true;
  CHECK(colour_of("Reconnecting…") == YELLOW);
  call.is_cut_off = false;
  call.connected = false;
  CHECK(colour_of("RTC Connecting…") == YELLOW);
  call.status = "securing";
  CHECK(ana.shows("Securing…"));
  call.is_rejoining = true;
  CHECK(ana.shows("Reconnecting…"));
}

TEST_CASE_FIXTURE(Lounge, "the connection popout claims encryption only when there is some") {
  const auto now = std::chrono::steady_clock::now();
  for (int i = 0; i < 50; ++i) call.ping_history.push_back({now - (49 - i) * 5s, i % 2 ? 60u : 40u});
  call.last_ping = 60;
  server.settle();
  ana.click("Voice Connected");
  CHECK((ana.shows("50 ms") && ana.shows("60 ms") && ana.shows("Secure Connection")));
  if (const char* folder = std::getenv("PICTURES")) ana.save_picture(std::string(folder) + "/connection.png");

  call.encrypted = false;
  CHECK((ana.shows("Not end-to-end encrypted") && !ana.shows("Secure Connection")));
  ana.click("Voice Connected");
  CHECK_FALSE(call.popout_open);
}

TEST_CASE_FIXTURE(Lounge, "the connection popout names who has the call's keys and isn't shown in it") {
  join_voice(server.world, server.channel(LOUNGE), server.person("dan").id);
  for (const char* name : {"ana", "dan", "ben"}) call.key_holders.push_back(server.person(name).id);
  server.settle();
  ana.click("Voice Connected");
  CHECK(ana.shows("Secure Connection"));  // not yet a warning: ben may only just have come
  REQUIRE(call.unseen.size() == 1);
  *call.unseen.begin()->second -= 6s;
  CHECK((ana.shows("Somebody unseen can hear this call") && !ana.shows("only people in the call")));
  if (const char* folder = std::getenv("PICTURES")) ana.save_picture(std::string(folder) + "/unseen.png");

  join_voice(server.world, server.channel(LOUNGE), server.person("ben").id);
  CHECK(ana.shows("only people in the call can hear it"));
}

TEST_CASE_FIXTURE(Lounge, "the voice panel leads to the call and out of it") {
  server.settle();
  ana.click("Lounge / Kitchen Table");
  CHECK(app::place(ana.app).channel == LOUNGE);
  ana.click("general");
  ana.click("Disconnect");
  CHECK(voice_panel_height(ana.app) == 0);
  CHECK(people_in_voice(server.world, LOUNGE).empty());
}

TEST_CASE_FIXTURE(Lounge, "CallTimer adds its line to the voice panel") {
  const float without = voice_panel_height(ana.app);
  auto& host = app::plugin_host(ana.app) = plindor::load_plugins({}, plindor::registry());
  for (auto& entry : host.entries) entry.enabled = entry.plugin == &app::plugins::CALL_TIMER;
  *call.first_connected_at -= 1h;
  server.settle();
  CHECK(std::ranges::any_of(ana.screen.texts(), [](auto& one) { return one.text.starts_with("Connected for 1:0"); }));
  CHECK(voice_panel_height(ana.app) == without + 16);
}

TEST_CASE_FIXTURE(Lounge, "the account panel tells of a moderator's mute") {
  server.guild(KITCHEN).members.at(server.person("ana").id).set("deaf", true);
  change_voice_flags(server.world, server.person("ana").id, {});
  server.settle();
  CHECK((ana.screen.find("Server Muted") && ana.screen.find("Server Deafened")));
}

TEST_CASE("the ping chart scales to all samples and draws those of five minutes") {
  const auto now = std::chrono::steady_clock::now();
  PingHistory history{{now - 301s, 95}, {now - 150s, 50}, {now + 1s, 0}};
  CHECK(ping_chart_scale(history) == 100);
  CHECK(ping_chart_points(history, now, {{0, 0}, {200, 80}}, 100) == std::vector<toolkit::Vec2>{{100, 40}, {200, 80}});
  history.push_back({now, 6200});
  CHECK(ping_chart_scale(history) == 6200);
}
