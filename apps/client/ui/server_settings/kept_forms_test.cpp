/*
 * Tests that text typed into a server's forms survives being kicked, being logged out and losing
 * the gateway's session, and that it goes once the user gives it up. Two tables drive most of it:
 * EXITS holds the ways to be thrown out and let in again, and each test lists the forms or dialogs
 * to type into. The same word is typed in all of them, so a check is a search for that word on
 * ana's screen.
 */
#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "discord/testing/edits.h"
#include "testing/server_settings.h"
#include "ui/channel_settings/quick_dialog.h"
#include "ui/moderation/dialogs.h"
#include "ui/server/server_dialogs.h"

namespace {

using namespace discord::testing;
using app::App;
using toolkit::Key;
using Owner = ::testing::ServerSettingsTab;

// Somebody kicks ana, and lets her in again.
void be_kicked(Owner& owner) {
  // The id is kept because the same person is added again below. Her screen moves on in between,
  // so that she is really out for a while.
  const auto me = owner.server.person("ana").id;
  remove_member(owner.server.world, owner.server.guild(KITCHEN), me);
  owner.server.settle();
  owner.ana.screen.advance(1);
  add_member(owner.server.world, owner.server.guild(KITCHEN), me);
  owner.server.settle();
}

// She comes back with the same token and address, so it is the same account that returns.
void be_logged_out(Owner& owner) {
  app::session_ended(owner.ana.app, "a test");
  owner.server.settle();
  owner.ana.screen.advance(1);
  app::login_with_token(owner.ana.app, owner.server.person("ana").token, owner.server.world.address);
  owner.server.settle();
}

// After each of these, what ana typed is there when she is back.
constexpr std::pair<const char*, void (*)(Owner&)> EXITS[] = {{"kicked", be_kicked}, {"logged out", be_logged_out}};

TEST_CASE("what was typed in a server's settings outlasts a removal, and goes with \"Discard Changes\"") {
  const struct {
    const char* page;
    std::vector<const char*> clicks;
  } forms[] = {{"INTEGRATIONS", {"View Webhooks", "Oven Timer", "NAME"}},
               {"GUILD_AUTOMOD", {"Create", "BLOCK WORDS"}},
               {"GUILD_TEMPLATES", {"Template Title*"}},
               {"EMOJI", {":teapot:"}},
               {"STICKERS", {"Too Hot", "Sticker Name*"}},
               {"SOUNDBOARD", {"Upload Sound", "Sound Name*"}},
               {"ACCESS", {"Enter a rule"}}};
  for (const auto& [exit, come_back] : EXITS)
    for (const auto& [page, clicks] : forms) {
      INFO(std::string(exit), std::string(page));
      // A fresh server and client for each pair, so no text is left over from the form before.
      Owner owner(page);
      // The clicks lead to the field, the last one to the field itself, and retype then puts the
      // word there.
      for (const char* label : clicks) owner.click(label);
      owner.retype("samovar");
      come_back(owner);
      // Being let in again isn't enough to show the text; the page has to be opened first.
      CHECK_FALSE(owner.ana.shows("samovar"));

      owner.open("OVERVIEW");
      owner.open(page);
      CHECK(owner.ana.shows("samovar"));
      // The text was kept but not sent: the emoji still has its old name in the server's record,
      // also after typing over it on the emoji page.
      CHECK(owner.kept("emojis").front()["name"].text() == "teapot");

      owner.ana.key(Key::Escape);
      // Not each form asks about its changes on Escape, so the button is clicked only where it
      // appears.
      if (owner.ana.shows("Discard Changes")) owner.ana.click("Discard Changes");
      owner.open(page);
      CHECK_FALSE(owner.still_shows("samovar"));
    }
}

// doctest runs the body once for each subcase, so the steps below are tried with a settings page
// and with a dialog.
TEST_CASE_FIXTURE(Owner, "what was typed for a server outlasts the gateway's session") {
  SUBCASE("in its settings") {
    open("INTEGRATIONS");
    for (const char* label : {"View Webhooks", "Oven Timer", "NAME"}) ana.click(label);
  }
  SUBCASE("in a dialog") {
    ui::server::open_create_channel(ana.app, KITCHEN, ui::ChannelType::Text);
    server.settle();
  }
  retype("samovar");
  // The session is forgotten before the connection drops, so the client can't resume it and has to
  // begin a new one.
  server.gateway.forget();
  server.gateway.drop({});
  ana.frame();
  REQUIRE(server.until([&] { return ana.app.state<app::Session>().connection == app::Connection::Connected; }));
  CHECK(ana.shows("samovar"));
}

TEST_CASE_FIXTURE(Owner, "what was typed in a server's dialogs outlasts a removal, and goes with Escape") {
  const ui::moderation::Member ben{KITCHEN, {.id = server.person("ben").id, .username = "ben"}};
  const std::pair<const char*, std::function<void(App&)>> dialogs[] = {
      {"create channel", [](App& app) { ui::server::open_create_channel(app, KITCHEN, ui::ChannelType::Text); }},
      {"server profile", [](App& app) { ui::server::open_server_profile(app, KITCHEN); }},
      {"channel settings", [](App& app) { ui::channel_settings::open_quick_dialog(app, GENERAL); }},
      {"kick", [=](App& app) { ui::moderation::ask_to_kick(app, ben); }}};
  // The fixture's one server and client serve all the passes here, so each pass must clear up
  // after itself.
  for (const auto& [exit, come_back] : EXITS)
    for (const auto& [name, open_dialog] : dialogs) {
      INFO(std::string(exit), std::string(name));
      open_dialog(ana.app);
      server.settle();
      retype("samovar");
      come_back(*this);
      CHECK_FALSE(ana.shows("samovar"));

      // A different form opened in between must neither show the word nor cost the first dialog
      // its text.
      ui::moderation::ask_to_ban(ana.app, ben);  // another form
      CHECK_FALSE(ana.shows("samovar"));
      open_dialog(ana.app);
      CHECK(ana.shows("samovar"));
      // Escape gives the text up, so the same dialog opens without it.
      ana.key(Key::Escape);
      open_dialog(ana.app);
      CHECK_FALSE(still_shows("samovar"));
      // Closes the dialog just opened, so that the next pass starts with none.
      ana.key(Key::Escape);
    }
}

}
