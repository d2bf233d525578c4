#include <doctest/doctest.h>

#include "app/messages/read_marks.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/people/invites.h"
#include "discord/testing/edits.h"
#include "discord/testing/permissions.h"
#include "store/guild_order.h"
#include "store/notification_settings.h"
#include "store/store.h"
#include "testing/clicks.h"
#include "testing/convergence/lost_line.h"
#include "testing/signed_in.h"
#include "ui/server/server_dialogs.h"
#include "ui/sidebar/channel_order.h"
#include "ui/sidebar/dm_menu.h"

namespace {

using namespace discord::testing;
using namespace std::chrono_literals;
using discord::model::Snowflake;

void add_servers(testing::Server& server, int count) {
  for (int i = 0; i < count; ++i)
    add_member(server.world, add_guild(server.world, json::object({{"name", "Club " + std::to_string(i)}})),
               server.person("ana").id);
}

// Drags a row or server to the list's lower end, holds it there until the list has scrolled all the way, and drops it a
// little higher.
void drag_past_the_end(testing::SignedIn& client, std::string_view label, std::string_view last) {
  const toolkit::Vec2 from = client.screen.find(label)->rect.center();
  client.screen.move(from);
  client.screen.press();
  for (const float y : {from.y, from.y + 20, client.app.ctx().screen_rect().max.y - 62}) {
    client.screen.move({from.x, y});
    client.frame();
  }
  for (int i = 0; i < 200; ++i) client.frame();
  REQUIRE(client.screen.find(last));
  client.screen.move({from.x, client.screen.find(last)->rect.center().y + 4});
  client.frame();
  client.screen.release();
  client.settle();
}

}

TEST_CASE("a dragged channel scrolls the list to a place out of sight") {
  testing::Server server;
  for (int i = 0; i < 40; ++i)
    add_channel(server.world, server.guild(KITCHEN),
                json::object({{"name", "shelf-" + std::to_string(i)},
                              {"type", 2},
                              {"position", 10 + i},
                              {"parent_id", to_string(VOICE_CHANNELS)}}));
  testing::SignedIn ana{server, "ana"};
  REQUIRE_FALSE(ana.screen.find("shelf-39"));
  drag_past_the_end(ana, "recipes", "shelf-39");
  CHECK(server.channel(RECIPES).record["parent_id"].text() == to_string(VOICE_CHANNELS));
}

TEST_CASE("a dragged server scrolls the rail, and finds its place among servers that were never put in order") {
  testing::Server server;
  add_servers(server, 30);
  testing::SignedIn ana{server, "ana"};
  const auto& store = ana.app.store();
  const auto order = store->guild_order;
  drag_past_the_end(ana, store->guilds.at(order[2]).name, store->guilds.at(order.back()).name);
  REQUIRE(store->guild_folders.size() == order.size());
  CHECK(store->guild_folders.front().guild_ids == std::vector{order[0]});
  CHECK(store->guild_folders.back().guild_ids == std::vector{order[2]});
}

TEST_CASE("the rail shows every server of an entry that is no folder, and initials for an icon that doesn't come") {
  testing::Server server;
  server.guild(WORKSHOP).record.set("icon", "0123");
  testing::SignedIn ana{server, "ana"};
  store::GuildFolder both;
  both.guild_ids = {KITCHEN, WORKSHOP};
  store::set_guild_folders(ana.app.store(), {both}, store::AsOf::now());
  ana.settle();
  CHECK(ana.screen.find("Workshop"));
  CHECK(ana.screen.painted("W"));
}

TEST_CASE("a category leaves the chosen channels and comes back") {
  testing::Server server;
  server.guild(KITCHEN).record.set("features", json::list({"COMMUNITY"}));
  testing::SignedIn ana{server, "ana"}, elsewhere{server, "ana"};
  testing::click_last(ana, "Kitchen Table");
  ana.click("Show All Channels");
  const auto flags = [&] { return store::channel_notifications(elsewhere.app.store(), TEXT_CHANNELS).flags; };
  ana.right_click("Text Channels");
  ana.click("Add to Channel List");
  CHECK(flags() == 0x1000);
  ana.right_click("Text Channels");
  ana.click("Remove from Channel List");
  CHECK(flags() == 0);
}

TEST_CASE("among chosen channels stand those that one makes or opens, not what others make") {
  testing::Server server;
  server.guild(KITCHEN).record.set("features", json::list({"COMMUNITY"}));
  testing::SignedIn ana{server, "ana"};
  testing::click_last(ana, "Kitchen Table");
  ana.click("Show All Channels");
  const auto made = server.ask("ana", "POST", "/guilds/100/channels", json::object({{"name", "theirs"}, {"type", 0}}));
  ui::server::open_create_channel(ana.app, KITCHEN, discord::model::ChannelType::Text);
  ana.type("mine");
  ana.key(toolkit::Key::Enter);
  CHECK(ana.screen.find("mine"));
  CHECK_FALSE(ana.screen.find("theirs"));
  app::open_channel(ana.app, Snowflake{std::stoull(std::string(made.body["id"].text()))});
  ana.settle();
  CHECK(ana.screen.find("theirs"));
}

TEST_CASE("a closed category shows an open thread below its channel") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  server.ask("ana", "POST", "/channels/111/threads", json::object({{"name", "Lunch"}, {"type", 11}}));
  ana.click("Lunch");
  ana.click("Text Channels");
  CHECK(ana.screen.find("Lunch"));
  CHECK(ana.screen.find("general"));
  CHECK_FALSE(ana.screen.find("questions"));
}

TEST_CASE_FIXTURE(testing::LostLine, "a thread leaves the sidebar some days after its last activity") {
  const auto make = [&](const char* name) {
    const json::Value thread = json::object({{"name", name}, {"type", 11}, {"auto_archive_duration", 1440}});
    return id_of(server.ask("ana", "POST", "/channels/111/threads", thread).body["id"]);
  };
  const auto change = [&](Snowflake thread, bool archived) {
    server.ask("ana", "PATCH", "/channels/" + to_string(thread), json::object({{"archived", archived}}));
  };
  const Snowflake lunch = make("Lunch"), dinner = make("Dinner");
  make("Breakfast");
  app::open_channel(ana.app, RECIPES);
  pass(20h, 1h);
  CHECK(ana.screen.find("Breakfast"));
  app::send_message(ana.app, lunch, "Soup");
  change(dinner, true);
  change(dinner, false);
  pass(6h, 1h);
  CHECK(ana.screen.find("Lunch"));
  CHECK(ana.screen.find("Dinner"));
  CHECK_FALSE(ana.screen.find("Breakfast"));
  pass(20h, 1h);
  CHECK_FALSE(ana.screen.find("Lunch"));
  CHECK_FALSE(ana.screen.find("Dinner"));
  post_message(server.world, server.channel(lunch), server.person("ben"), json::object({{"content", "More soup?"}}));
  pass(30h, 1h);
  CHECK(ana.screen.find("Lunch"));  // unread
}

TEST_CASE("a channel that is hidden as muted shows while it is open or has a mention") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  store::change_guild_notifications(ana.app.store(), KITCHEN, {.hide_muted_channels = true}, store::AsOf::mine());
  store::change_channel_notifications(ana.app.store(), KITCHEN, PANTRY, {.muted = true}, store::AsOf::mine());
  ana.settle();
  REQUIRE_FALSE(ana.screen.find("pantry"));
  const std::string me = to_string(server.person("ana").id);
  post_message(server.world, server.channel(PANTRY), server.person("dan"),
               json::object({{"content", "<@" + me + ">"}}));
  ana.settle();
  ana.click("pantry");
  app::mark_channel_read(ana.app, PANTRY);
  ana.settle();
  CHECK(ana.screen.find("pantry"));
  ana.click("questions");
  CHECK_FALSE(ana.screen.find("pantry"));
}

TEST_CASE("a channel of a kind that can't be shown opens and says so") {
  testing::Server server;
  add_channel(server.world, server.guild(KITCHEN), json::object({{"name", "hub"}, {"type", 14}}));
  testing::SignedIn ana{server, "ana"};
  ana.click("hub");
  CHECK(ana.shows("This kind of channel isn't supported in TalVerno yet."));
}

TEST_CASE("a server without a text channel invites to its voice channel") {
  testing::Server server;
  for (const Snowflake id : {GENERAL, RECIPES, QUESTIONS, PANTRY}) remove_channel(server.world, server.channel(id));
  testing::SignedIn ana{server, "ana"};
  ana.click("Invite People");
  REQUIRE(app::offered_invite(ana.app));
  CHECK(app::offered_invite(ana.app)->channel == LOUNGE);
}

TEST_CASE("a channel that is made from another one's menu is in the same category") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.right_click("general");
  ana.click("Create Text Channel");
  ana.type("sauces");
  ana.key(toolkit::Key::Enter);
  ana.screen.advance(1);  // a closed dialog fades
  ana.click("sauces");
  const Channel& made = server.channel(*app::place(ana.app).channel);
  CHECK(made.record["name"].text() == "sauces");
  CHECK(made.record["parent_id"] == TEXT_CHANNELS);
}

TEST_CASE("a conversation is pinned by its menu, and unpinned again") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const json::Value people = json::object({{"recipients", json::list({server.person("dan").id})}});
  const Snowflake conversation = id_of(server.ask("ana", "POST", "/users/@me/channels", people).body["id"]);
  ana.click("Direct Messages");
  for (const bool is_pinned : {true, false}) {
    ana.right_click("Dan Okafor");
    ana.click(is_pinned ? "Pin" : "Unpin");
    CHECK(ui::sidebar::dm_menu::is_pinned(ana.app.store(), conversation) == is_pinned);
  }
}

TEST_CASE("a conversation that can't be closed stays, and the reason is told") {
  testing::Server server;
  const auto made = server.ask("ana", "POST", "/users/@me/channels",
                               json::object({{"recipients", json::list({to_string(server.person("ben").id)})}}));
  const Snowflake id = *discord::model::id_from(made.body["id"]);
  testing::SignedIn ana{server, "ana"};
  app::open_view(ana.app, {}, id);
  server.fault("/channels/" + to_string(id), {.status = 403, .message = "No", .method = "DELETE"});
  ana.settle();
  ana.click("Close DM");
  CHECK(ana.shows("Couldn't close the conversation"));
  CHECK(ana.screen.find("Close DM"));
}

TEST_CASE("a conversation that is closed goes at once") {
  testing::Server server;
  const Snowflake ben = server.person("ben").id;
  server.ask("ana", "POST", "/users/@me/channels", json::object({{"recipients", json::list({to_string(ben)})}}));
  testing::SignedIn ana{server, "ana"};
  ana.app.later([=](app::App& app) { app::message_user(app, ben); });
  ana.settle();
  server.weather = [](const auto& seen) { return seen.method == "DELETE" ? Fate::LateRequest : Fate::Fine; };
  ana.click("Close DM");
  CHECK_FALSE(ana.screen.find("Close DM"));
}

TEST_CASE("a public channel is told as public once it was moved into a private category") {
  using namespace discord::model;
  testing::Server server;
  const auto hidden = json::list({json::object({{"id", KITCHEN}, {"type", 0}, {"allow", "0"}, {"deny", "1024"}})});
  change_channel(server.world, server.channel(VOICE_CHANNELS), json::object({{"permission_overwrites", hidden}}));
  change_role(server.world, server.guild(KITCHEN), MODERATORS,
              json::object({{"permissions", permission_bits({VIEW_CHANNEL, MANAGE_CHANNELS})}}));
  testing::SignedIn ana{server, "ana"}, cleo{server, "cleo"};
  const struct {
    testing::SignedIn& mover;
    Snowflake moved, target;
    const char* told;
  } moves[]{
      {ana, PANTRY, LOUNGE, nullptr},
      {ana, RECIPES, GENERAL, nullptr},
      {ana, RECIPES, LOUNGE, "Everyone can still see #recipes. To change that, open its permissions"},
      {cleo, GENERAL, LOUNGE, "Everyone can still see #general. Only members with \"Manage Roles\" can change that."}};
  for (const auto& [mover, moved, target, told] : moves) {
    ui::sidebar::reorder_channel(mover.app, moved, target, true);
    CHECK(mover.shows(told ? told : "Everyone can still see") == (told != nullptr));
  }

  server.fault("/guilds/100/channels", {.status = 403, .message = "No", .method = "PATCH"});
  ui::sidebar::reorder_channel(ana.app, QUESTIONS, LOUNGE, true);
  CHECK(ana.shows("Couldn't move the channel"));
  CHECK_FALSE(ana.shows("Everyone can still see #questions"));
}
