/*
 * Tests the Integrations and Server Template tabs from the user's side: they click captions, type
 * into fields and then check both what the window shows and what the test server has kept. Several
 * tests change the server behind the window's back, between typing and saving, to see that unsaved
 * input survives and that a save doesn't undo someone else's change. The fixtures differ only in
 * the tab they name.
 */
#include <doctest/doctest.h>

#include "discord/testing/edits.h"
#include "testing/server_settings.h"
#include "ui/settings_frame/window.h"

namespace {

using namespace discord::testing;
using toolkit::Key;

struct IntegrationsTab : testing::ServerSettingsTab {
  IntegrationsTab() : ServerSettingsTab("INTEGRATIONS") {}
};
struct TemplateTab : testing::ServerSettingsTab {
  TemplateTab() : ServerSettingsTab("GUILD_TEMPLATES") {}
};

TEST_CASE_FIXTURE(IntegrationsTab, "integrations: a new webhook opens its editor, whose edits survive a refusal") {
  ana.click("View Webhooks");
  ana.click("New Webhook");
  // The server logs action 50 for the creation; the save further down must be logged as 51.
  CHECK(last_audit_action() == 50);
  CHECK_FALSE(ana.shows("Save Changes"));

  ana.click("NAME");
  // The spaces at both ends are there to be trimmed: the server must end up with "Doorbell".
  retype(" Doorbell ");
  offer_files({{"bell.png", "\x89PNG\r\n\x1A\n and so on"}});
  ana.click("Choose an avatar");
  // The fault hits a single request. The first save is refused, and the second goes through
  // without the fault being lifted or anything being typed again.
  server.fault("/webhooks/" + std::string(kept("webhooks").back()["id"].text()), {.status = 400});
  ana.click("Save Changes");
  CHECK(ana.shows("Couldn't save the webhook"));
  ana.click("Save Changes");

  CHECK_FALSE(ana.shows("Save Changes"));
  CHECK(kept("webhooks").back()["name"].text() == "Doorbell");
  CHECK_FALSE(kept("webhooks").back()["avatar"].is_null());
  CHECK(last_audit_action() == 51);
}

TEST_CASE_FIXTURE(IntegrationsTab, "integrations: a renamed webhook stays where somebody else has moved it meanwhile") {
  ana.click("View Webhooks");
  ana.click("Oven Timer");
  ana.click("NAME");
  retype("Egg Timer");
  // Refers to the server's own record, so the checks at the end see it after both changes.
  const json::Value& webhook = kept("webhooks").front();
  // The move happens while the new name is still unsaved. A save that also sent the channel known
  // when the editor was opened would undo it.
  server.ask("ana", "PATCH", "/webhooks/" + std::string(webhook["id"].text()),
             json::object({{"channel_id", discord::testing::GENERAL}}));
  ana.click("Save Changes");
  CHECK(webhook["name"].text() == "Egg Timer");
  CHECK(discord::model::id_from(webhook["channel_id"]) == discord::testing::GENERAL);
}

TEST_CASE_FIXTURE(IntegrationsTab, "integrations: who renames a webhook that somebody else deletes is told so") {
  ana.click("View Webhooks");
  ana.click("Oven Timer");
  ana.click("NAME");
  retype("Egg Timer");
  server.ask("ana", "DELETE", "/webhooks/" + std::string(kept("webhooks").front()["id"].text()));
  CHECK(ana.shows("Somebody has deleted what you were editing."));
}

// Uses a user whose rights come from a role, so that the test can take them away and give them
// back while the editor is open.
TEST_CASE("integrations: a typed name outlives the loss of the right to webhooks") {
  testing::Server server;
  testing::SignedIn cleo{server, "cleo"};
  // Replaces all of the role's permissions, so each call must list those that are to stay.
  const auto grant = [&](std::initializer_list<Permission> permissions) {
    change_role(server.world, server.guild(KITCHEN), MODERATORS,
                json::object({{"permissions", permission_bits(permissions)}}));
    server.settle();
  };
  using enum discord::model::Permission;
  grant({MANAGE_GUILD, MANAGE_WEBHOOKS});
  cleo.app.later(app::wishes::OpenServerSettings{KITCHEN, "INTEGRATIONS"});
  cleo.click("View Webhooks");
  cleo.click("Oven Timer");
  cleo.click("NAME");
  cleo.type(" 2");
  // The right to manage the server keeps the tab itself open; only the webhooks in it are closed
  // to the user.
  grant({MANAGE_GUILD});
  CHECK(cleo.shows("Nothing to see here"));
  CHECK_FALSE(cleo.shows("New Webhook"));
  grant({MANAGE_GUILD, MANAGE_WEBHOOKS});
  // The name on the server is still "Oven Timer"; the " 2" can only come from the unsaved input.
  CHECK(cleo.shows("Oven Timer 2"));
}

TEST_CASE_FIXTURE(IntegrationsTab, "integrations: the copied address holds the webhook's token") {
  ana.click("View Webhooks");
  ana.click("Oven Timer");
  std::string copied;
  ana.draw_only = [&](toolkit::Context& ctx) {
    ui::settings_frame::draw(ana.app, ctx);
    // Collected over all frames, since frames without a copy would overwrite a plain assignment
    // with nothing. It would also reveal an address that is copied twice.
    copied += ctx.output().copied_text;
  };

  ana.click("Copy Webhook URL");

  const json::Value& webhook = kept("webhooks").front();
  CHECK(copied == webhook["url"].text());
  CHECK(ana.shows("Copied!"));
}

TEST_CASE_FIXTURE(IntegrationsTab, "integrations: a followed channel is moved and unfollowed") {
  ana.click("View Followed Channels");
  ana.click("Workshop #news");
  // Without the channel list behind the window, whose rows have the same names.
  ana.draw_only = [&](toolkit::Context& ctx) { ui::settings_frame::draw(ana.app, ctx); };
  ana.click("recipes");
  ana.click("general");
  ana.draw_only = {};
  ana.click("Save Changes");
  CHECK(ana.shows("Posts to #general"));

  ana.click("Unfollow");
  CHECK(ana.shows("Stop posting updates from Workshop #news in Kitchen Table?"));
  ana.key(Key::Enter);
  CHECK(ana.shows("NO FOLLOWED CHANNELS"));
  CHECK(last_audit_action() == 52);
}

TEST_CASE_FIXTURE(IntegrationsTab, "integrations: an app is removed") {
  ana.click("Remove");
  // Required, because the Enter that follows is meant for this question.
  REQUIRE(ana.shows("Remove Sous Chef"));
  ana.key(Key::Enter);

  CHECK(ana.shows("No apps have been added to this server yet."));
  CHECK(last_audit_action() == 82);
}

TEST_CASE_FIXTURE(TemplateTab, "template: it is generated, synced without losing what was typed, saved and deleted") {
  ana.click("Template Title*");
  ana.type(" Kitchen ");
  ana.click("Generate Template");
  CHECK(ana.shows("Used 0 times."));
  CHECK_FALSE(ana.shows("Save Changes"));
  CHECK_FALSE(ana.shows("Sync Template"));

  // The new channel makes the template out of date, so that Sync Template, absent above, can be
  // clicked after coming back to the tab.
  add_channel(server.world, server.guild(KITCHEN), json::object({{"name", "cellar"}}));
  ana.click("Bans");
  ana.click("Server Template");
  ana.click("Template Title*");
  retype("Canteen");
  // Syncs while the new title is still unsaved; the save afterwards shows that it was not lost.
  ana.click("Sync Template");
  CHECK_FALSE(ana.shows("Sync Template"));
  ana.click("Save Changes");
  CHECK(kept("templates").front()["name"].text() == "Canteen");

  ana.click("Delete Template");
  ana.key(Key::Enter);
  CHECK(ana.shows("Generate Template"));
  CHECK_FALSE(ana.shows("Canteen"));
}

TEST_CASE_FIXTURE(TemplateTab,
                  "template: what I typed for a new one changes the one that somebody else has generated") {
  ana.click("Template Title*");
  ana.type("Ours");
  // Sent past the window, which still offers to generate a template when one already exists.
  server.ask("ana", "POST", "/guilds/100/templates", json::object({{"name", "Theirs"}, {"description", "Pots"}}));
  ana.click("Generate Template");
  CHECK(ana.shows("Couldn't generate the template"));
  REQUIRE(ana.shows("Used 0 times."));
  ana.click("Save Changes");
  CHECK(kept("templates").front()["name"].text() == "Ours");
  // The description was not typed here, so the save must leave the other one's text in place.
  CHECK(kept("templates").front()["description"].text() == "Pots");
}

}
