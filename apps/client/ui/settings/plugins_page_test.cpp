// Tests the page, and each plug-in that a room draws, in whole clients.
#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/read_marks.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/settings/account_document.h"
#include "app/settings/plugins.h"
#include "app/wishes/settings.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "store/messages.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "testing/signed_in.h"
#include "ui/chat/actions/message_menu.h"
#include "ui/composer/uploads.h"

namespace {

using namespace app::plugins;

// Two clients on one test server. The constructor gives ana's client a host loaded from the whole
// registry with an empty configuration, so each case starts from the plug-ins' defaults.
struct Plugins {
  Plugins() { host = plindor::load_plugins({}, plindor::registry()); }

  // Finds the entry by the plug-in's address, so it must be one that the host has loaded. The flag
  // is set directly, without the job that the page's switch queues.
  void enable(const plindor::Plugin& plugin) {
    std::ranges::find(host.entries, &plugin, &plindor::PluginEntry::plugin)->enabled = true;
  }

  // Applies the relationship to ana's store directly, so the server doesn't know of it. The
  // ignored flag stands beside the type and doesn't depend on a block.
  void ignore(testing::SignedIn& who) {
    const std::string ignored =
        json::to_text(json::object({{"id", who.app.store()->me->id}, {"type", 1}, {"user_ignored", true}}));
    json::Reader reader(ignored);
    store::apply_relationship(ana.app.store(), reader, store::AsOf::now());
  }

  store::Snowflake channel() { return *app::place(ana.app).channel; }
  // Looks at ana's copy of the channel, also when ben was the sender. The history must hold at
  // least one message.
  const store::Message& newest() { return store::history(ana.app.store(), channel())->messages.back(); }

  // Either client sends to the channel that ana has open. Settling lets the message arrive before
  // newest() is read.
  void send(testing::SignedIn& who, std::string text) {
    app::send_message(who.app, channel(), std::move(text));
    server.settle();
  }

  // The order of these members matters: the clients are built on the server, and `host` refers
  // into ana's app, so assigning to it changes her app's own host.
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  plindor::PluginHost& host = app::plugin_host(ana.app);
};

TEST_CASE_FIXTURE(Plugins, "plug-ins: a switch and a setting on the page change what the next message sends") {
  // ClearURLs is on by default, so the parameter goes and the question mark with it.
  send(ana, "https://example.org/?utm_source=x");
  CHECK(newest().content == "https://example.org/");

  ana.app.later(app::wishes::OpenUserSettings{"PLUGINS"});
  server.settle();
  // This turns the plug-in off: the switch's label says "Enable" whichever way it stands.
  ana.click("Enable ClearURLs");
  // The settings are folded at first, so the row for deleted messages can be clicked only after
  // this.
  ana.click("Settings");
  ana.click("Log deleted messages");
  CHECK(!host.entries[0].settings.is_on("logDeletes"));

  send(ana, "https://example.org/?utm_source=x");
  CHECK(newest().content == "https://example.org/?utm_source=x");
}

TEST_CASE_FIXTURE(Plugins, "plug-ins: a blocked message keeps its text and its files in the message box") {
  // The entry keeps a pointer to the plug-in, so it is static. It isn't in the registry either,
  // which is why its entry is added by hand.
  static constexpr plindor::Plugin BLOCKS{
      .before_send = [](plindor::Plugin::Context, plindor::OutgoingMessage&) { return false; }};
  host.entries.push_back({.plugin = &BLOCKS, .enabled = true});
  ui::composer::attach(ana.app, channel(), {{"menu.txt", std::make_shared<const std::string>("soup")}});
  ana.click("Message #general");
  ana.type("tonight");
  ana.key(toolkit::Key::Enter);
  CHECK(ana.shows("A Plindor plugin blocked this message."));
  // A false from before_send has to leave the draft and the attached file as they were, so that
  // the user can change them and send again.
  CHECK(app::draft(ana.app, channel()).text == "tonight");
  CHECK(ana.shows("menu.txt"));
}

TEST_CASE_FIXTURE(Plugins, "plug-ins: a deleted message stays until its menu removes it") {
  send(ben, "oops");
  const store::Snowflake id = newest().id;
  ben.app.later([&](app::App& app) { app::delete_message(app, channel(), id); });
  CHECK(ana.shows("oops"));
  // The deletion marks the message in ana's store and leaves it in the history.
  CHECK(newest().deleted);

  ana.app.later([&](app::App& app) { ui::chat::open_message_menu(app, channel(), id, {500, 300}); });
  server.settle();
  ana.click("Remove deleted message");
  CHECK(!ana.shows("oops"));
}

TEST_CASE_FIXTURE(Plugins, "plug-ins: a deleted mention is neither counted nor called new, though its message stays") {
  const store::Snowflake recipes = discord::testing::RECIPES;
  const std::string text = "<@" + to_string(server.person("ana").id) + "> soup";
  // Ana reads the room and then leaves it, so the mention reaches a room that she isn't looking at
  // and is counted as unread.
  app::open_channel(ana.app, recipes);
  server.settle();
  app::mark_channel_read(ana.app, recipes);
  app::open_channel(ana.app, discord::testing::GENERAL);
  app::send_message(ben.app, recipes, text);
  server.settle();
  CHECK(store::mention_count(ana.app.store(), recipes) == 1);
  const store::Snowflake id = store::history(ana.app.store(), recipes)->messages.back().id;
  ben.app.later([&](app::App& app) { app::delete_message(app, recipes, id); });
  server.settle();
  CHECK(store::message(ana.app.store(), recipes, id)->deleted);
  CHECK(store::mention_count(ana.app.store(), recipes) == 0);
  app::open_channel(ana.app, recipes);
  server.settle();
  // The message came after her read mark, so it would stand below a NEW line if deleted messages
  // counted.
  CHECK(ana.shows("(deleted)"));
  CHECK_FALSE(ana.shows("NEW"));
}

TEST_CASE_FIXTURE(Plugins, "plug-ins: while a deletion is on its way the message has a deleted one's menu") {
  send(ana, "oops");
  const store::Snowflake id = newest().id;
  // The DELETE request for this id is held up, so the checks below see the message while the
  // service hasn't answered yet.
  server.fault(to_string(id), {.kind = discord::testing::Fault::Stall, .method = "DELETE"});
  ana.app.later([&](app::App& app) { app::delete_message(app, channel(), id); });
  ana.app.later([&](app::App& app) { ui::chat::open_message_menu(app, channel(), id, {500, 300}); });
  CHECK(ana.shows("(deleted)"));
  CHECK_FALSE(ana.shows("Edit Message"));
  ana.click("Remove deleted message");
  CHECK_FALSE(ana.shows("oops"));
}

TEST_CASE_FIXTURE(Plugins, "plug-ins: NoBlockedMessages takes away an ignored person's messages, quotes and mentions") {
  send(ben, "<@" + to_string(server.person("ana").id) + "> hear me");
  // Ana's next message answers ben's, so the case also has a quote of his inside a message of
  // hers.
  ana.app.later([&, id = newest().id](app::App& app) { app::start_reply(app, channel(), id); });
  server.settle();
  send(ana, "my own");
  ignore(ben);
  // Ignoring someone hides nothing by itself; the texts go once the plug-in is on.
  CHECK(ana.shows("hear me"));

  enable(NO_BLOCKED_MESSAGES);
  CHECK(!ana.shows("hear me"));
  CHECK(ana.shows("my own"));
  CHECK(ana.shows("•••"));
  ana.click("Inbox");
  CHECK(ana.shows("Nobody's mentioned you yet."));
}

TEST_CASE_FIXTURE(Plugins,
                  "plug-ins: NoBlockedMessages lists an ignored person's messages neither as pins nor as hits") {
  using namespace discord::testing;
  // Posts in the server's world and has ana pin the message, so each one is a pin as well as a
  // search hit.
  const auto post = [&](const char* author, const char* text) {
    const json::Value message =
        post_message(server.world, server.channel(RECIPES), server.person(author), json::object({{"content", text}}));
    server.ask("ana", "PUT", "/channels/112/messages/pins/" + std::string(message["id"].text()));
  };
  post("cleo", "nettle soup");
  // One message by cleo and 25 by ben make 26 hits, of which a single one may be shown.
  for (int i = 0; i < 25; ++i) post("ben", "nettle tea");
  ignore(ben);
  enable(NO_BLOCKED_MESSAGES);
  app::open_channel(ana.app, RECIPES);
  ana.click("Pinned Messages");
  CHECK(ana.shows("nettle soup"));
  CHECK_FALSE(ana.shows("nettle tea"));
  app::open_channel(ana.app, GENERAL);

  ana.key(toolkit::Key::F, {.ctrl = true, .command = true});
  ana.type("nettle");
  ana.key(toolkit::Key::Enter);
  // The count still includes the 25 hidden hits. While more can be loaded, the list mustn't claim
  // that there are no results.
  CHECK(ana.shows("26 Results"));
  CHECK_FALSE(ana.shows("nettle tea"));
  CHECK_FALSE(ana.shows("No results"));
  ana.click("Load more");
  ana.key(toolkit::Key::ArrowDown);
  ana.key(toolkit::Key::Enter);
  // Ana searched from GENERAL, so ending up in RECIPES proves that the keys reached a hit that is
  // shown.
  CHECK(channel() == RECIPES);
}

TEST_CASE_FIXTURE(Plugins, "plug-ins: the rooms draw theirs only while they are on") {
  // The pairs hold references because enable() compares addresses, and a copied plug-in wouldn't
  // be found.
  const std::pair<const plindor::Plugin&, const char*> cases[] = {
      {READ_ALL_NOTIFICATIONS_BUTTON, "Read All"}, {MEMBER_COUNT, " Members"}, {SHOW_ME_YOUR_NAME, "(Dan Okafor)"}};
  for (const auto& [plugin, text] : cases) {
    // Checked before enabling as well, so that a text which the room draws anyway can't pass for
    // the plug-in's.
    CHECK(!ana.shows(text));
    enable(plugin);
    CHECK(ana.shows(text));
  }
  enable(GAME_ACTIVITY_TOGGLE);
  server.settle();
  ana.click("Sharing your activity (click to stop)");
  // The fallback is true, so this passes only if the click stored a false.
  CHECK(!app::read_bool_setting(ana.app, "show_current_game", true));
}

}
