#include <doctest/doctest.h>

#include "discord/testing/edits.h"
#include "main/changed_pages.h"
#include "testing/server_settings.h"

namespace {

using namespace discord::testing;

using Scene = testing::ServerSettingsTab;

void remove_first(Scene& scene, const char* list, const std::string& path, const char* key) {
  scene.server.ask("ana", "DELETE", path + std::string(scene.kept(list).front()[key].text()));
}

TEST_CASE("an open page of the server's settings follows what other moderators do") {
  struct Case {
    const char *tab, *before, *after;
    void (*edit)(Scene&);
  };
  const Case CASES[] = {
      {"BOOST_PERKS", "kitchen-table has been used", "pantry has been used",
       [](Scene& scene) {
         scene.server.ask("ana", "PATCH", "/guilds/100/vanity-url", json::object({{"code", "pantry"}}));
       }},
      {"GUILD_AUTOMOD", "Table manners", "Block Custom Words",
       [](Scene& scene) { remove_first(scene, "auto_moderation_rules", "/guilds/100/auto-moderation/rules/", "id"); }},
      {"SOUNDBOARD", "Kettle", "Dinner Bell",
       [](Scene& scene) { remove_first(scene, "soundboard_sounds", "/guilds/100/soundboard-sounds/", "sound_id"); }},
      {"INVITES", "potluck", "kitchen", [](Scene& scene) { scene.server.ask("ana", "DELETE", "/invites/potluck"); }},
      {"INVITES", "0/10", "1/10", [](Scene& scene) { scene.server.ask("finn", "POST", "/invites/potluck"); }},
      {"BANS", "BANS — 3", "BANS — 4",
       [](Scene& scene) {
         scene.server.ask("ana", "PUT", "/guilds/100/bans/" + to_string(scene.server.person("eve").id),
                          json::object({}));
       }},
      {"MEMBERS", "Showing 5 members", "Showing 4 members",
       [](Scene& scene) {
         scene.server.ask("ana", "DELETE", "/guilds/100/members/" + to_string(scene.server.person("eve").id));
       }},
      {"MEMBERS", "Showing 5 members", "Showing 6 members",
       [](Scene& scene) {
         testing::Server& server = scene.server;
         add_member(server.world, server.guild(KITCHEN), server.world.add_person("gus", "").id);
       }},
  };
  for (const auto& [tab, before, after, edit] : CASES) {
    INFO(std::string(tab));
    Scene scene(tab);
    CHECK(scene.ana.shows(before));
    edit(scene);
    CHECK(scene.ana.shows(after));
    CHECK_FALSE(scene.ana.shows(before));
  }
}

TEST_CASE("a page that I edit shows what others change of the rest") {
  Scene scene("PROFILE");
  scene.click("SERVER NAME");
  scene.retype("Canteen");
  scene.server.ask("ana", "PATCH", "/guilds/100", json::object({{"description", "Soup all day"}}));
  CHECK(scene.ana.shows("Soup all day"));
  CHECK(scene.ana.shows("Canteen"));
  scene.ana.click("Save Changes");
  CHECK(scene.kitchen()["name"] == "Canteen");
  CHECK(scene.kitchen()["description"] == "Soup all day");
}

TEST_CASE("an open page shows what has changed while the client's session was lost") {
  Scene scene("BANS");
  CHECK(scene.ana.shows("BANS — 3"));
  scene.kept("bans").pop_back();
  scene.server.gateway.forget();
  scene.server.gateway.drop({});
  CHECK(scene.server.until([&] { return scene.ana.shows("BANS — 2"); }));
}

}
