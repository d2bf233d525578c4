#include <cstdlib>

#include <doctest/doctest.h>

#include "base/files.h"
#include "calls/connection.h"
#include "calls/golive/golive.h"
#include "calls/preferences.h"
#include "discord/testing/voice_states.h"
#include "local/prefs/notifications.h"
#include "local/prefs/voice.h"
#include "store/voice_states.h"
#include "testing/seated.h"
#include "ui/voice_menu/voice_menu.h"
#include "ui/voice_menu/volume_popout.h"
#include "voice/call/controls.h"

namespace {

using namespace discord::testing;
using namespace ui::voice_menu;
using toolkit::Key, toolkit::Rect, toolkit::Vec2;

struct Lounge {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  prefs::VoicePrefs& voice = ana.app.state<prefs::VoicePrefs>();
  Snowflake dan = server.person("dan").id;
  const files::Path file = std::filesystem::temp_directory_path() / fmt::format("talverno-menu-{}", getpid());

  Lounge() {
    prefs::load_voice(ana.app, file);
    join_voice(server.world, server.channel(LOUNGE), dan);
    testing::seat(server, ana, LOUNGE);
    server.settle();
  }
  ~Lounge() { files::remove_tree(file); }

  prefs::VoicePrefs saved() const { return prefs::read_voice_prefs(file); }  // for the next start
  Rect rect_of(std::string_view label) {
    const auto* widget = ana.screen.find(label);
    REQUIRE(widget);
    return widget->rect;
  }
  // From its middle to that point, where the button stays down.
  void drag(std::string_view label, Vec2 by) {
    const Vec2 from = rect_of(label).center();
    ana.screen.move(from);
    server.settle();
    ana.screen.press();
    server.settle();
    ana.screen.move(from + by);
    server.settle();
  }
  void let_go() {
    ana.screen.release();
    server.settle();
  }
  void save(const char* name) {
    if (const char* folder = std::getenv("PICTURES")) ana.save_picture(std::string(folder) + "/" + name);
  }
};

}

TEST_CASE_FIXTURE(Lounge, "a chevron opens its menu, the other one replaces it, and a second click closes it") {
  ana.click("Input Options");
  CHECK(ana.shows("Input Level"));
  ana.click("Output Options");
  CHECK((is_open(ana.app, Kind::Output) && ana.shows("Output Volume")));
  ana.click("Output Options");
  CHECK_FALSE(is_open(ana.app, Kind::Output));
}

TEST_CASE_FIXTURE(Lounge, "sliders reach the engine while they are dragged, and leave the menu open") {
  ana.click("Input Options");
  drag("Input Sensitivity", {-500, 0});
  CHECK(voice::controls().audio().gate_threshold_db == -70);
  CHECK(ana.shows("-70 dB"));
  let_go();

  ana.click("Listen to Microphone");
  CHECK(voice::controls().audio().listen_to_mic);
  ana.click("Input Profile");
  save("input_menu.png");
  ana.click("Studio");
  CHECK_FALSE(voice::controls().audio().voice_isolation);
  CHECK_FALSE(saved().voice_isolation);
  CHECK_FALSE(is_open(ana.app, Kind::Input));
}

TEST_CASE_FIXTURE(Lounge, "the keyboard moves a menu's slider") {
  ana.click("Output Options");
  ana.key(Key::ArrowDown);
  ana.key(Key::ArrowDown);
  ana.key(Key::ArrowRight);
  CHECK(saved().output_volume == 105);
  CHECK(voice::controls().audio().output_gain == 1.05f);
}

TEST_CASE_FIXTURE(Lounge, "a menu of the call controls closes when they are gone") {
  toggle(ana.app, Kind::CallOptions, Rect::from_size({600, 700}, {40, 40}));
  server.settle();
  CHECK_FALSE(is_open(ana.app, Kind::CallOptions));
}

TEST_CASE_FIXTURE(Lounge, "a member in the call can be turned up, muted and moderated from the channel list") {
  ana.right_click("Dan Okafor");
  drag("User Volume", {500, 0});
  save("member_menu.png");
  let_go();
  CHECK(user_percent(saved(), dan) == 200);

  const auto is_muted = [&] { return store::voice_state_flags(ana.app.store(), LOUNGE, dan).server_muted; };
  ana.click("Server Mute");
  CHECK(is_muted());
  CHECK_FALSE(is_locally_muted(voice, dan));

  // A second click undoes the first one, before the gateway has reported either.
  server.gateway.hold(true);
  for (const bool mutes : {false, true}) {
    ana.click("Server Mute");
    CHECK(is_muted() == mutes);
  }
  server.gateway.hold(false);
  server.release();
  server.settle();
  CHECK(is_muted());

  server.fault("/guilds/100/members/", {.status = 403});
  ana.click("Server Mute");
  CHECK(is_muted());
}

TEST_CASE_FIXTURE(Lounge, "in a conversation's call there is nothing to moderate, and one can leave") {
  const Snowflake ben = server.person("ben").id;
  const Snowflake dm = id_of(
      server.ask("ana", "POST", "/users/@me/channels", json::object({{"recipients", json::list({ben})}})).body["id"]);
  voice_call::leave_voice(ana.app);
  server.settle();
  join_voice(server.world, server.channel(dm), ben, {}, json::object({{"self_stream", true}}));
  testing::seat(server, ana, dm);

  open_participant(ana.app, ben, dm, {500, 100});
  CHECK((ana.shows("User Volume") && !ana.shows("Server Mute") && !ana.shows("Disconnect")));
  save("participant_menu.png");
  ana.draw_only = [&](toolkit::Context& ctx) { draw(ana.app, ctx); };  // the account panel has a "Mute" too
  ana.click("Mute");
  CHECK(is_locally_muted(saved(), ben));

  open_participant(ana.app, server.person("ana").id, dm, {500, 100});
  CHECK((ana.shows("Deafen") && ana.shows("Disconnect") && !ana.shows("User Volume")));

  // A second click on the same person closes the menu; one on somebody else moves it.
  for (const bool opens : {true, false, true}) {
    ana.screen.move({100, 50});
    ana.screen.press(toolkit::PointerButton::Secondary);
    ana.frame();
    ana.screen.release(toolkit::PointerButton::Secondary);
    ana.frame();
    open_participant(ana.app, ben, dm, {500, 100});
    server.settle();
    CHECK(is_open(ana.app, Kind::Participant) == opens);
  }
}

TEST_CASE_FIXTURE(Lounge, "a watched stream's menu and volume card set its volume, and end with it") {
  ana.app.state<golive::Streams>().watched.emplace_back().streamer = dan;
  bool shows_card = true;
  ana.draw_only = [&](toolkit::Context& ctx) {
    if (shows_card) shows_card = show_stream_volume(ana.app, ctx, dan, Rect::from_size({600, 700}, {32, 32}));
    draw(ana.app, ctx);
  };
  server.settle();
  drag("Stream Volume", {0, 300});
  let_go();
  ana.key(Key::ArrowUp);
  CHECK(stream_percent(saved(), dan) == 5);
  save("volume_card.png");
  ana.key(Key::Escape);

  open_stream(ana.app, dan, {500, 100});
  server.settle();
  ana.click("Stream Volume");
  CHECK(voice.stream_volumes.empty());  // the middle is 100
  ana.app.state<golive::Streams>().watched.clear();
  server.settle();
  CHECK_FALSE(is_open(ana.app, Kind::Stream));
}
