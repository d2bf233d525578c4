/*
 * Plays through one session of a server's owner, from creating a role to adding an AutoMod rule,
 * and then looks for every step in the audit log. The steps build on each other: the role must
 * exist before the channel can allow it, and the channel must be private before giving ben the
 * role can matter.
 */
#include <doctest/doctest.h>

#include "app/wishes/channel_settings.h"
#include "store/permissions.h"
#include "testing/server_settings.h"

namespace {

using namespace discord::testing;
using toolkit::Key;
using Owner = ::testing::ServerSettingsTab;

TEST_CASE_FIXTURE(Owner, "server settings: an owner sets a server up and finds all of it in the audit log") {
  ::testing::SignedIn ben{server, "ben"};
  // Asks ben's own store anew at each call, so it shows whether the owner's changes have reached
  // his client.
  const auto ben_sees_recipes = [&] { return store::can_view_channel(ben.app.store(), RECIPES); };

  open("ROLES");
  ana.click("Create Role");
  ana.click("ROLE NAME");
  retype("Bakers");
  ana.click("Save Changes");
  ana.key(Key::Escape);

  ana.app.later(app::wishes::OpenChannelSettings{RECIPES});
  ana.click("Permissions");
  ana.click("Private Channel");
  ana.click("Add a role or member");
  ana.click("Bakers");
  ana.click("Allow View Channel");
  ana.click("Save Changes");
  ana.key(Key::Escape);
  // The channel is now private and open to Bakers, a role that ben doesn't have yet.
  CHECK_FALSE(ben_sees_recipes());

  open("MEMBERS");
  ana.click("Search by username");
  ana.type("ben");
  ana.screen.advance(1);
  ana.click("More Options");
  pick("Roles");
  pick("Bakers");
  CHECK(ben_sees_recipes());

  open("EMOJI");
  // Offered before the click, so that the file is ready when the upload asks for one.
  offer_files({{"loaf.png", "\x89PNG\r\n\x1A\n and so on"}});
  ana.click("Upload Emoji");

  ana.click("Integrations");
  ana.click("View Webhooks");
  ana.click("New Webhook");
  // The test never types a name for the webhook, so it reads the kept one to know what the log
  // should say.
  const std::string webhook(kept("webhooks").back()["name"].text());

  ana.click("Members");
  ana.click("Search by username");
  retype("eve");
  ana.screen.advance(1);
  ana.click("More Options");
  ana.click("Ban Eve");
  ana.click("Breaking server rules");
  ana.click("Ban");

  open("GUILD_AUTOMOD");
  click("Create");
  click("BLOCK WORDS");
  ana.type("margarine");
  click("Save");

  ana.click("Audit Log");
  // Newest first, the reverse of the steps above.
  const std::string entries[] = {"ana created the AutoMod rule Block Custom Words 2",
                                 "ana banned eve",
                                 "ana created the webhook " + webhook,
                                 "ana created the emoji loaf",
                                 "ana updated roles for ben",
                                 "ana updated permission overrides for Bakers in #recipes",
                                 "ana added permission overrides for @everyone in #recipes",
                                 "ana created the role Bakers"};
  for (const std::string& entry : entries) {
    CAPTURE(entry);
    reach(entry);
    CHECK(ana.shows(entry));
  }
}

}
