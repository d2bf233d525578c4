/*
 * Drives the Roles tab through a signed-in client and a test server: the cases click on captions,
 * type, and then check both what the window shows and what the server holds. Most start from the
 * RolesTab fixture, which opens the tab on a fresh server. Changes by somebody else are made on
 * the server directly, so that they reach the client from outside. Two cases need no client and
 * check the colour parser and the permission catalogue by themselves.
 */
#include <doctest/doctest.h>

#include "app/wishes/settings.h"
#include "discord/testing/audit.h"
#include "discord/testing/edits.h"
#include "testing/clicks.h"
#include "testing/signed_in.h"
#include "ui/server_settings/permission_catalogue.h"
#include "ui/server_settings/roles/role_display.h"

namespace {

using namespace discord::testing;
using namespace discord::model;
using json::object;

constexpr uint64_t bit(int number) {
  // The one has to be 64 bits wide before the shift, since bits such as 47 lie beyond an int.
  return uint64_t{1} << number;
}

struct RolesTab {
  explicit RolesTab(const char* name = "ana") : me{server, name} {
    me.app.later(app::wishes::OpenServerSettings{KITCHEN, "ROLES"});
    // The three are the roles besides @everyone, which the title doesn't count.
    REQUIRE(me.shows("ROLES — 3"));
  }

  // Changes the role on the server without going through the client's editor, as an edit by
  // somebody else would.
  void set_permissions(Snowflake role, uint64_t bits) {
    change_role(server.world, server.guild(KITCHEN), role, object({{"permissions", std::to_string(bits)}}));
  }
  // Permissions are stored as decimal text, which id_of parses just as it does an id.
  uint64_t permissions_of(Snowflake role) { return id_of(server.guild(KITCHEN).roles.at(role)["permissions"]).value; }
  void retype_name(std::string_view name) {
    me.click("ROLE NAME");
    // Selects the old name, so that typing replaces it instead of adding to it.
    me.key(toolkit::Key::A, {.ctrl = true});
    me.type(name);
  }

  // Must stay above `me`, which is built from it: members are initialised in the order of their
  // declaration and destroyed in reverse.
  testing::Server server;
  testing::SignedIn me;
};

TEST_CASE_FIXTURE(RolesTab, "roles: the search narrows the rows, not the count") {
  me.click("Search Roles");
  // Finds Moderators although the case differs and there are spaces around the word.
  me.type(" MOD ");
  CHECK(me.shows("Moderators"));
  CHECK_FALSE(me.shows("Guests"));
  CHECK(me.shows("ROLES — 3"));

  me.type("everyone");
  CHECK(me.shows("No roles match your search."));
}

TEST_CASE_FIXTURE(RolesTab, "roles: one is made, named, coloured and deleted, and the audit log has it all") {
  const auto& log = server.guild(KITCHEN).collections[AUDIT_LOG];
  const size_t logged = log.size();
  me.click("Create Role");
  REQUIRE(me.shows("EDIT ROLE — new role"));
  CHECK(server.guild(KITCHEN).roles.rbegin()->second["permissions"].text() == "0");

  // No click on the name field is needed, because creating a role focuses it with the old name
  // ready to be replaced.
  me.type(" Bakers ");
  me.click("#E91E63");
  CHECK(me.shows("#E91E63"));
  me.click("Save Changes");
  // The body has just the edited fields, with the name trimmed. The colour is 0xE91E63 in decimal:
  // 233 * 65536 + 30 * 256 + 99 = 15277667.
  CHECK(server.seen("/guilds/100/roles/").back().body == R"({"color":15277667,"name":"Bakers"})");
  CHECK_FALSE(me.shows("Save Changes"));

  me.click("Delete Role");
  CHECK(me.shows("Delete 'Bakers'"));
  me.click("Okay");
  CHECK(me.shows("ROLES — 3"));
  // One entry each for the creation, the edit and the deletion.
  CHECK(log.size() == logged + 3);
}

TEST_CASE_FIXTURE(RolesTab, "roles: unsaved edits survive a refusal and keep the user in the editor") {
  me.click("Cooks");
  retype_name(" ");
  me.click("Save Changes");
  CHECK(me.shows("Roles need a name."));

  retype_name("Chefs");
  server.fault("/guilds/100/roles/102", {.status = 403, .code = 50013});
  me.click("Save Changes");
  CHECK(me.shows("Couldn't save the role"));
  // Another role, the way back and the tab itself are all tried; the draft has to block each of
  // them.
  for (const char* way_out : {"Guests", "BACK", "Roles"}) me.click(way_out);
  CHECK(me.shows("EDIT ROLE — Chefs"));

  me.click("Reset");
  me.click("Guests");
  CHECK(me.shows("EDIT ROLE — Guests"));
}

TEST_CASE_FIXTURE(RolesTab, "roles: a save keeps unknown bits and what somebody else changed meanwhile") {
  set_permissions(KITCHEN, bit(47) | bit(SPEAK));
  me.click("Default Permissions");
  CHECK(me.shows("EDIT ROLE — @EVERYONE"));
  me.click("Manage Channels");

  // Somebody swaps SPEAK for CONNECT while the editor is open. The save must apply the one clicked
  // bit to this newer value: sending the mask as first loaded would bring SPEAK back and lose
  // CONNECT.
  set_permissions(KITCHEN, bit(47) | bit(CONNECT));
  me.click("Save Changes");

  CHECK(permissions_of(KITCHEN) == (bit(47) | bit(CONNECT) | bit(MANAGE_CHANNELS)));
}

TEST_CASE_FIXTURE(RolesTab, "roles: a save doesn't give back a right that was just taken, though the gateway is late") {
  set_permissions(COOKS, bit(SPEAK) | bit(BAN_MEMBERS));
  me.click("Cooks");
  me.click("Permissions");
  scroll_and_click(me, "Manage Channels");
  // From here on the server tells the client nothing, so the client still believes that the role
  // has BAN_MEMBERS. The save must not write that bit back.
  server.world.tell = [](auto&&...) {};
  set_permissions(COOKS, bit(SPEAK));
  me.click("Save Changes");
  CHECK(permissions_of(COOKS) == (bit(SPEAK) | bit(MANAGE_CHANNELS)));
  CHECK_FALSE(me.shows("Save Changes"));
}

TEST_CASE_FIXTURE(RolesTab, "roles: a deletion that waits for its answer shows") {
  me.click("Cooks");
  server.fault("/guilds/100/roles/102", {.kind = Fault::Stall});
  // With the answer stalled and the gateway held, the client hears of the deletion from neither
  // side and has to show it as pending.
  server.gateway.hold(true);
  me.click("Delete Role");
  me.click("Okay");
  CHECK(me.shows("Deleting…"));
  me.click("Guests");
  // Deletions are kept by role, so the pending one must not mark the editor of another role.
  CHECK(me.shows("Delete Role"));
}

TEST_CASE_FIXTURE(RolesTab, "roles: the editor of a role that is deleted elsewhere closes with its edits") {
  me.click("Cooks");
  retype_name("Chefs");

  // The account is the same, but the request bypasses the editor. The role is therefore missing
  // from `deletions`, and the client reports it as deleted by somebody else.
  server.ask("ana", "DELETE", "/guilds/100/roles/102");

  CHECK(me.shows("Somebody has deleted what you were editing."));
  CHECK(me.shows("ROLES — 2"));
  CHECK_FALSE(me.shows("Save Changes"));
}

TEST_CASE_FIXTURE(RolesTab, "roles: what changed while the window was closed shows when it is opened again") {
  me.key(toolkit::Key::Escape);
  server.ask("ana", "DELETE", "/guilds/100/roles/102");
  // Lets the deletion reach the client while the window is closed, before it is opened again.
  server.settle();

  me.app.later(app::wishes::OpenServerSettings{KITCHEN, "ROLES"});

  CHECK(me.shows("ROLES — 2"));
}

TEST_CASE("roles: a moderator changes only lower roles, and only permissions of their own") {
  RolesTab tab{"cleo"};
  // One permission that the moderator has and may take away, and one they lack. Clearing must
  // remove the first and leave the second, and the click on Manage Channels must change nothing.
  tab.set_permissions(COOKS, bit(KICK_MEMBERS) | bit(MANAGE_GUILD));
  tab.me.click("Moderators");
  CHECK(tab.me.shows("You can only edit roles below your highest role."));
  CHECK_FALSE(tab.me.shows("Delete Role"));
  tab.me.click("#E91E63");
  CHECK_FALSE(tab.me.shows("Save Changes"));

  tab.me.click("Cooks");
  tab.me.click("Permissions");
  tab.me.click("Manage Channels");
  tab.me.click("Clear permissions");
  tab.me.click("Save Changes");
  CHECK(tab.permissions_of(COOKS) == bit(MANAGE_GUILD));
}

TEST_CASE("roles: a typed colour has three or six hexadecimal digits") {
  // Three digits are doubled one by one, so 1ab becomes 11AABB. Spaces in front and repeated #
  // signs are skipped; five digits, a letter beyond f or no digits at all give no colour.
  const std::pair<const char*, std::optional<uint32_t>> cases[] = {
      {"#1ab", 0x11AABB}, {" ##ABCDEF", 0xABCDEF}, {"000000", 0}, {"12345", {}}, {"#12345g", {}}, {"#", {}}};
  for (const auto& [typed, rgb] : cases) CHECK(ui::server_settings::roles::colour_from_hex(typed) == rgb);
}

TEST_CASE("roles: the catalogue offers each permission once") {
  uint64_t sum = 0;
  for (const auto& group : ui::server_settings::permission_groups())
    for (const auto& entry : group.entries) sum += bit(entry.permission);
  // Adding instead of or-ing exposes duplicates: bit 3 twice gives 8 + 8 = 16, which carries into
  // bit 4, whereas or-ing would still give 8.
  CHECK(sum == 0xF7DFFFFFFFFFF);
}

TEST_CASE("roles: whoever takes a right from a role of their own is asked, since they can't give it back") {
  RolesTab tab("cleo");
  // Of the two roles, this one gives the right to edit roles and Guests alone gives KICK_MEMBERS,
  // so clearing Guests costs the user a permission of their own.
  tab.set_permissions(MODERATORS, bit(MANAGE_ROLES));
  tab.set_permissions(GUESTS, bit(KICK_MEMBERS));
  const json::Value roles = json::list({to_string(MODERATORS), to_string(GUESTS)});
  change_member(tab.server.world, tab.server.guild(KITCHEN), tab.server.person("cleo").id, object({{"roles", roles}}));
  tab.me.click("Guests");
  tab.me.click("Permissions");
  tab.me.click("Clear permissions");

  tab.me.click("Save Changes");
  CHECK(tab.me.shows("You're taking away permissions of your own"));
  // Escape turns the question down: the server keeps the old permissions, and the draft remains to
  // be saved again.
  tab.me.key(toolkit::Key::Escape);
  CHECK(tab.permissions_of(GUESTS) == bit(KICK_MEMBERS));

  tab.me.click("Save Changes");
  tab.me.click("Continue");
  CHECK(tab.permissions_of(GUESTS) == 0);
  CHECK_FALSE(tab.me.shows("Save Changes"));
}

}
