/*
 * Drives the soundboard through signed-in clients on a fake server: one client clicks in its
 * picker, the server passes the sound on, and each client's replaced Loudspeaker records what
 * would be played. The checks compare those recordings, the requests the server saw and the texts
 * on screen. A few tests call play_sound or sections directly instead of clicking. doctest builds
 * a new Lounge for every run of a test case, and a case with subcases runs once for each of them,
 * so nothing carries over between runs.
 */
#include <cstdlib>

#include <doctest/doctest.h>

#include "calls/connection.h"
#include "calls/preferences.h"
#include "discord/testing/edits.h"
#include "local/prefs/notifications.h"
#include "testing/seated.h"
#include "ui/soundboard/picker.h"
#include "ui/soundboard/sections.h"
#include "ui/soundboard/sounds.h"

namespace {

using namespace discord::testing;
using namespace ui::soundboard;
using Names = std::vector<std::string>;
using Volumes = std::vector<float>;

// Every sound made here has volume 0.5, the base of the loudness that the tests expect.
json::Value sound(uint64_t id, const char* name, Snowflake guild) {
  return json::object({{"sound_id", Snowflake{id}}, {"name", name}, {"volume", 0.5}, {"guild_id", guild}});
}

// A client in the lounge's call whose loudspeaker is replaced by a recorder. `heard` holds the
// volume at which each sound started. `last_volume` keeps the live value itself, so a test can
// read later changes, and holding it makes the sound count as still playing.
struct Listener : testing::SignedIn {
  Volumes heard;
  SoundFile last_file;
  audio::LiveVolume last_volume;

  Listener(testing::Server& server, std::string_view name) : SignedIn(server, name) {
    testing::seat(server, *this, LOUNGE);
    // The lambda captures `this`, so a Listener has to stay where it was built.
    app.state<Loudspeaker>().play = [this](SoundFile file, audio::LiveVolume volume, media::Owner) {
      heard.push_back(*volume);
      last_file = file;
      last_volume = volume;
    };
  }
};

// The server is declared before its clients, so it is built before them and outlives them. Both
// guilds get their sounds before the picker opens. Only ana's picker is opened; ben is there to
// listen.
struct Lounge {
  testing::Server server;
  Listener ana{server, "ana"}, ben{server, "ben"};

  Lounge() {
    server.guild(KITCHEN).collections["soundboard_sounds"] = {sound(11, "Whisk", KITCHEN)};
    server.guild(WORKSHOP).collections["soundboard_sounds"] = {sound(21, "Drill", WORKSHOP)};
    open_picker(ana);
  }
  void open_picker(Listener& client) {
    toggle_picker(client.app, toolkit::Rect::from_size({600, 720}, {40, 40}));
    server.settle();
  }
  size_t sent() { return server.seen("/channels/121/send-soundboard-sound").size(); }
  // No uses are passed in, so the result has no section of frequently used sounds.
  Names titles(Listener& client, std::string_view search = "") {
    const SoundboardSound defaults[] = {{.id = {1}, .name = "doorbell"}};
    Names titles;
    for (const Section& section : sections(client.app, defaults, {}, search))
      titles.emplace_back(section.title.shown());
    return titles;
  }
};

}

// Ben's 0.25 is the sound's own 0.5 times 50 * 100 / 10,000, his soundboard volume times his
// output volume. Ana keeps the defaults, which leave 0.5 as it is.
TEST_CASE_FIXTURE(Lounge, "a sound is heard once by everybody in the call, each at their own volume") {
  ben.app.state<prefs::VoicePrefs>().soundboard_volume = 50;

  ana.click("Whisk");

  // One entry: the sender doesn't hear the sound a second time when the server reports it back.
  CHECK(ana.heard == Volumes{0.5f});
  CHECK(ben.heard == Volumes{0.25f});
  ana.click("Soundboard Volume");
  // Writes a picture of the open picker only when PICTURES names a folder.
  if (const char* folder = std::getenv("PICTURES")) ana.save_picture(std::string(folder) + "/soundboard.png");

  ana.click("gong");
  // Ben's copy went through the download, so decoding it shows that the file arrived whole. Half a
  // second at 48,000 a second is 24,000 samples for each of two channels.
  const auto gong = audio::decode_soundboard_sound(*ben.last_file);
  REQUIRE(gong);
  CHECK(gong->samples.size() == doctest::Approx(48'000).epsilon(0.01));  // half a second in stereo
}

// The request still goes out once, so the silence is the listener's own doing. `heard` stays
// empty, without even an entry of 0, because play_sound returns before it asks for the file.
TEST_CASE_FIXTURE(Lounge, "a sound isn't heard by who is deafened or has muted its sender") {
  SUBCASE("deafened") {
    ben.app.state<prefs::SelfVoice>().self_deaf = true;
  }
  SUBCASE("muted") {
    prefs::set_locally_muted(ben.app, server.person("ana").id, true);
  }
  ana.click("gong");
  CHECK(sent() == 1);
  CHECK(ben.heard.empty());
}

// One sound is started and kept, then each case changes something and reads its live volume. The
// cases build on each other, so their order matters: after "turned down" the volume is 0.5 * 1 *
// 100 / 10,000 = 0.005, and unmuting the sender brings back 0.005, not 0.5.
TEST_CASE_FIXTURE(Lounge, "a sound that plays follows what its listener does") {
  struct Case {
    const char* name;
    std::function<void()> act;
    float volume;
  };
  const Snowflake id = server.person("ben").id, sender = server.person("ana").id;
  // This deafening comes from the server, unlike toggle_deafen, so ben learns of it only once the
  // server has settled.
  const auto set_deaf = [&](bool is_deaf) {
    server.ask("ana", "PATCH", fmt::format("/guilds/100/members/{}", id.value), json::object({{"deaf", is_deaf}}));
  };
  ana.click("Whisk");
  REQUIRE(ben.heard == Volumes{0.5f});
  for (const auto& [name, act, volume] :
       {Case{"deafened", [&] { voice_call::toggle_deafen(ben.app); }, 0},
        Case{"undeafened", [&] { voice_call::toggle_deafen(ben.app); }, 0.5f},
        Case{"deafened by the server", [&] { set_deaf(true); }, 0}, Case{"no longer", [&] { set_deaf(false); }, 0.5f},
        Case{"turned down", [&] { ben.app.state<prefs::VoicePrefs>().soundboard_volume = 1; }, 0.005f},
        Case{"muted its sender", [&] { prefs::set_locally_muted(ben.app, sender, true); }, 0},
        Case{"heard its sender again", [&] { prefs::set_locally_muted(ben.app, sender, false); }, 0.005f},
        Case{"hung up", [&] { voice_call::leave_voice(ben.app); }, 0}}) {
    INFO(std::string(name));
    act();
    server.settle();
    // Volumes are brought up to date once a frame, so a frame has to pass before the value is
    // read.
    ben.screen.advance(1);
    CHECK(*ben.last_volume == doctest::Approx(volume));
  }
}

TEST_CASE_FIXTURE(Lounge, "a sound that can't be sent says why") {
  // Each subcase has to set this, since every text starts with an empty string and the check below
  // would pass on anything.
  const char* reason = "";
  SUBCASE("deafened") {
    ana.app.state<prefs::SelfVoice>().self_deaf = true;
    reason = "You can't use the soundboard while deafened.";
  }
  SUBCASE("refused") {
    server.fault("/channels/121/send-soundboard-sound", {.status = 403, .code = 50013, .message = "Hush"});
    // Only the start is compared, as the toast goes on with the cause after the colon.
    reason = "Couldn't play the sound: ";
  }
  ana.click("gong");
  CHECK(std::ranges::any_of(ana.screen.texts(), [&](auto& shown) { return shown.text.starts_with(reason); }));
  CHECK(ben.heard.empty());
}

// Both previews are heard but the file is requested once: the second one finds it among the loaded
// files. The pointer has to rest on the sound first, which brings up its Preview button.
TEST_CASE_FIXTURE(Lounge, "a preview stays on this machine, and is downloaded once") {
  ana.screen.move(ana.screen.find("gong")->rect.center());
  server.settle();
  ana.click("Preview");
  ana.click("Preview");

  CHECK(ana.heard.size() == 2);
  CHECK(sent() == 0);
  CHECK(server.seen("/cdn/soundboard-sounds/3").size() == 1);
}

// Nothing settles inside the loop, so no download finishes in between: 1000, 1001 and 1002 wait
// for their files and the other 97 are dropped. The limit counts per player, so the sound of
// player 8 is still fetched.
TEST_CASE_FIXTURE(Lounge,
                  "who plays a hundred sounds at once has three of them fetched, and keeps no other person's away") {
  for (uint64_t id = 1000; id < 1100; ++id) play_sound(ben.app, {id}, 1, Snowflake{7});
  play_sound(ben.app, {2000}, 1, Snowflake{8});
  server.settle();
  CHECK(server.seen("/cdn/soundboard-sounds/10").size() == 3);
  CHECK(server.seen("/cdn/soundboard-sounds/2000").size() == 1);
}

TEST_CASE_FIXTURE(Lounge, "other servers' sounds need Nitro, which also moves them up") {
  CHECK(titles(ana) == Names{"Kitchen Table", "Discord", "Workshop"});
  // The search ignores case and looks inside names: "RIL" is found in "Drill", and sections
  // without a match are left out.
  CHECK(titles(ana, "RIL") == Names{"Workshop"});
  ana.click("Drill");
  CHECK(sent() == 0);

  // Set before cleo signs in, so that the session starts with it.
  server.person("cleo").user.set("premium_type", 2);
  Listener cleo{server, "cleo"};
  add_member(server.world, server.guild(WORKSHOP), server.person("cleo").id);
  server.settle();
  open_picker(cleo);
  CHECK(titles(cleo) == Names{"Kitchen Table", "Workshop", "Discord"});
  cleo.click("Drill");
  CHECK(ben.heard.size() == 1);
}

// By uses the order is a and e with 3, c with 2, then b, d, f and g with 1. The seventh, g, falls
// off. The sounds are listed from g to a, so an order that ignored names would put e before a.
TEST_CASE_FIXTURE(Lounge, "the six most used sounds come first, equals by name") {
  std::vector<SoundboardSound> defaults;
  SoundUses counted;
  for (const auto& [name, uses] : {std::pair("g", 1), {"f", 1}, {"e", 3}, {"d", 1}, {"c", 2}, {"b", 1}, {"a", 3}}) {
    defaults.push_back({.id = {100 + defaults.size()}, .name = name});
    counted[to_string(defaults.back().id)] = uint32_t(uses);
  }
  std::string order;
  const std::vector<Section> listed = sections(ana.app, defaults, counted, "");
  for (const SoundboardSound* sound : listed.front().sounds) order += sound->name;
  CHECK(order == "aecbdf");
}

// The click counts as a use, which would add a section above Whisk and push it down. The section
// appears only when the picker is opened again.
TEST_CASE_FIXTURE(Lounge, "no sound moves under the pointer that plays one") {
  const auto before = ana.screen.find("Whisk")->rect.min.y;
  ana.click("Whisk");
  // Makes sure that the click did play the sound; otherwise an unmoved row would prove nothing.
  REQUIRE(sent() == 1);
  CHECK(ana.screen.find("Whisk")->rect.min.y == before);
  toggle_picker(ana.app, {});
  open_picker(ana);
  CHECK(ana.shows("Frequently Used"));
}

TEST_CASE_FIXTURE(Lounge, "the picker follows a server's changes, and closes with the call") {
  const auto tell = [&](const char* name, const json::Value& sound) {
    server.world.tell_guild(server.guild(KITCHEN), name, sound);
  };
  tell("GUILD_SOUNDBOARD_SOUND_CREATE", sound(12, "Ladle", KITCHEN));
  tell("GUILD_SOUNDBOARD_SOUND_UPDATE", sound(11, "Mixer", KITCHEN));
  // The inner parentheses make one bool of the three, since doctest can't take apart an expression
  // with &&.
  CHECK((ana.shows("Ladle") && ana.shows("Mixer") && !ana.shows("Whisk")));
  // A deletion carries only the ids, so the sound has to be found by them.
  tell("GUILD_SOUNDBOARD_SOUND_DELETE", json::object({{"sound_id", "12"}, {"guild_id", KITCHEN}}));
  CHECK_FALSE(ana.shows("Ladle"));

  voice_call::leave_voice(ana.app);
  server.settle();
  CHECK_FALSE(is_picker_open(ana.app));
}
