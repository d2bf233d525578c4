/*
 * Drives the share dialog with two kinds of harness. testing::Client is given the draw function
 * with each frame and hands back the SendMessage command that went out, while testing::Server with
 * signed-in users carries the exchange through, so that a test can see what the server stores or
 * refuses. The tests first call forward() or share_profile() to open the dialog. A place has to be
 * clicked in the list before Send has an effect, and the result is read from the screen, the
 * command or the server.
 */
#include <doctest/doctest.h>

#include "app/messages/outbox.h"
#include "app/settings/plugins.h"
#include "backend/commands/messages.h"
#include "discord/model/flags.h"
#include "discord/testing/edits.h"
#include "plindor/plugins/catalogue.h"
#include "store/messages.h"
#include "testing/client.h"
#include "testing/signed_in.h"
#include "ui/chat/actions/share_dialog.h"

namespace ui::chat::share_dialog {

using backend::commands::SendMessage;

TEST_CASE("a message goes on to the chosen channel, with what was written to it") {
  testing::Client client;
  client.open_channel(Snowflake{13});
  const auto draw = [&](toolkit::Context& ctx) { share_dialog::draw(client.app, ctx); };
  forward(client.app, Snowflake{13}, Snowflake{77});
  // Nothing is clicked before the typing below, so the search field must have the keyboard after
  // these frames.
  client.screen.frames(2, draw);
  // Capitals find #general too, and the other channel drops out of the list.
  client.screen.type("GENER");
  client.screen.frame(draw);
  CHECK_FALSE(client.screen.painted("#plindor-dev"));
  client.screen.click("Send", draw);  // nothing is chosen
  // Narrowing the list chooses nothing, even when the wanted channel is still in it.
  CHECK_FALSE(client.has_sent<SendMessage>());

  client.screen.click("#general", draw);
  client.screen.click("Send", draw);
  client.screen.frame(draw);
  const auto sent = client.sent<SendMessage>().message;
  // The message comes from channel 13 and goes to 12; the reference, not the content, says which
  // message is meant.
  CHECK(sent.channel_id == Snowflake{12});
  REQUIRE(sent.message_reference);
  CHECK(sent.message_reference->type == 1);
  CHECK(sent.message_reference->message_id == Snowflake{77});
  CHECK(sent.message_reference->guild_id);
  // The dialog closes after sending, and its button goes with it.
  CHECK_FALSE(client.screen.find("Send"));
}

TEST_CASE("a message goes only to a channel that was picked in the list and shows there") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  using discord::testing::GENERAL, discord::testing::RECIPES;
  forward(ana.app, GENERAL, store::history(ana.app.store(), GENERAL)->messages.back().id);
  ana.shows("");
  ana.type("recip");
  // Enter in the search field doesn't pick the match, so Send stays disabled.
  ana.key(toolkit::Key::Enter);
  CHECK_FALSE(ana.screen.find("Send")->enabled);
  ana.click("#recipes");
  ana.click("Search");
  // The x makes the search miss #recipes and Backspace lists it again, as the click further down
  // shows. The choice was dropped in between and doesn't come back with the row.
  ana.type("x");
  ana.key(toolkit::Key::Backspace);
  CHECK_FALSE(ana.screen.find("Send")->enabled);  // a place that is no longer listed isn't chosen any more
  ana.click("#recipes");
  ana.click("Add an optional message…");
  ana.type("look");
  // Enter in the message field doesn't send either; the dialog is still open.
  ana.key(toolkit::Key::Enter);
  CHECK(ana.screen.find("Send"));
  ana.click("Send");
  CHECK(server.channel(RECIPES).messages.back()["content"].text() == "look");
  CHECK(ana.shows("Forwarded to #recipes"));
}

TEST_CASE("what is written to a forwarded message is kept when the service refuses it") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake channel = discord::testing::GENERAL;
  forward(ana.app, channel, store::history(ana.app.store(), channel)->messages.back().id);
  ana.click("#general");
  ana.click("Add an optional message…");
  ana.type("look at this");
  // Both refusals are set up before the click, so they are in place when the first POST arrives.
  server.fault("/channels/", {.status = 403, .code = 50013, .method = "POST"});
  server.fault("/channels/", {.status = 403, .code = 50013, .method = "POST"});
  ana.click("Send");
  // The text stays on the screen as a message that failed, where the user can still read and copy
  // it.
  CHECK(ana.shows("look at this"));
  CHECK(ana.shows("Failed to send. Right-click to delete."));
}

TEST_CASE("what is written to a forwarded message is sent as the plug-ins made it") {
  testing::Client client;
  // The plug-in is entered in the host by hand, before the dialog is opened.
  app::plugin_host(client.app).entries.push_back({.plugin = &plindor::plugins::SILENT_MESSAGE_TOGGLE, .enabled = true});
  client.open_channel(Snowflake{13});
  const auto draw = [&](toolkit::Context& ctx) { share_dialog::draw(client.app, ctx); };
  forward(client.app, Snowflake{13}, Snowflake{77});
  client.screen.frames(2, draw);
  client.screen.click("#general", draw);
  client.screen.click("Add an optional message…", draw);
  client.screen.type("look");
  client.screen.frame(draw);
  client.screen.click("Send", draw);
  client.screen.frame(draw);
  const auto sent = client.sent<SendMessage>().message;
  // The plug-in leaves the text alone and only adds its flag.
  CHECK(sent.content == "look");
  CHECK(sent.flags == discord::model::message_flag::SILENT);
}

TEST_CASE("a message that can't be forwarded is told") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake channel = discord::testing::GENERAL;
  forward(ana.app, channel, store::history(ana.app.store(), channel)->messages.back().id);
  ana.click("#general");
  server.fault("/channels/", {.status = 403, .message = "No", .method = "POST"});
  ana.click("Send");
  // The toast joins the status and the text of the fault set above: 403 and "No".
  CHECK(ana.shows("Message failed to send: Discord returned 403: No"));
  CHECK_FALSE(ana.shows("Forwarded to #general"));
}

TEST_CASE("the message that is forwarded gives no spoiler away") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  ben.click("Message #general");
  // Ben's message is the newest in the channel, so back() below picks it for Ana's dialog.
  ben.type("it was ||the butler||");
  ben.key(toolkit::Key::Enter);
  const Snowflake channel = discord::testing::GENERAL;
  forward(ana.app, channel, store::history(ana.app.store(), channel)->messages.back().id);
  CHECK(ana.shows("it was [SPOILER]"));
}

TEST_CASE("a profile is shared as a link") {
  testing::Client client;
  const auto draw = [&](toolkit::Context& ctx) { share_dialog::draw(client.app, ctx); };
  share_profile(client.app, Snowflake{1001});
  client.screen.frames(2, draw);
  client.screen.click("#general", draw);
  client.screen.click("Send", draw);
  client.screen.frame(draw);
  // The link is ordinary content that ends in the user's id; the part before it is left open here.
  CHECK(client.sent<SendMessage>().message.content.ends_with("/users/1001"));
}

}
