#include <algorithm>

#include <doctest/doctest.h>

#include "app/navigation.h"
#include "app/people/invites.h"
#include "store/channel_tree.h"
#include "store/guilds.h"
#include "testing/signed_in.h"
#include "ui/sidebar/channel_order.h"

namespace {

using discord::model::Snowflake;
using testing::SignedIn;
using Names = std::vector<std::string>;

Names channel_names(SignedIn& client, Snowflake guild) {
  Names names;
  for (const auto& entry : store::guild_channel_tree(client.app.store(), guild)) names.push_back(entry.name);
  return names;
}

Snowflake channel_named(SignedIn& client, Snowflake guild, std::string_view name) {
  const auto tree = store::guild_channel_tree(client.app.store(), guild);
  return std::ranges::find(tree, name, &store::ChannelTreeEntry::name)->id;
}

void drag_below(SignedIn& client, std::string_view row, std::string_view other) {
  const toolkit::Rect from = client.screen.find(row)->rect, to = client.screen.find(other)->rect;
  client.screen.move(from.center());
  client.screen.press();
  for (const float y : {from.center().y, from.max.y, to.max.y - 4}) {
    client.screen.move({from.center().x, y});
    client.frame();
  }
  client.screen.release();
  client.frame();
}

void open_server_menu(SignedIn& client) {
  client.screen.move(client.screen.find(toolkit::Id::of("server_header"))->rect.center());
  client.screen.press();
  client.frame();
  client.screen.release();
  REQUIRE(client.shows("Copy Server ID"));
}

void join(SignedIn& client, std::string_view invite) {
  client.click("Add a Server");
  client.click("Join a Server");
  client.type(invite);
  client.key(toolkit::Key::Enter);
}

}

TEST_CASE("two people make a server, fill it, arrange it and part") {
  testing::Server server;
  SignedIn ana{server, "ana"}, finn{server, "finn"};
  const auto before = app::place(ana.app).guild;
  ana.click("Add a Server");
  ana.click("Gaming");
  ana.click("skip this question");
  ana.key(toolkit::Key::A, {.ctrl = true, .command = true});
  ana.type("Arcade");
  ana.click("Create");
  REQUIRE(app::place(ana.app).guild != before);
  const Snowflake guild = *app::place(ana.app).guild;
  CHECK(store::guild(ana.app.store(), guild)->name == "Arcade");

  ana.click("Invite People");
  const std::string link = app::offered_invite(ana.app)->link;
  ana.key(toolkit::Key::Escape);
  join(finn, link);
  REQUIRE(app::place(finn.app).guild == guild);

  open_server_menu(ana);
  ana.key(toolkit::Key::Escape);
  ana.click("Create Channel");  // the plus of the first category
  ana.type("High Scores");
  ana.key(toolkit::Key::Enter);
  CHECK(channel_names(finn, guild) ==
        Names{"Text Channels", "general", "clips-and-highlights", "high-scores", "Voice Channels", "Lobby", "Gaming"});

  drag_below(ana, "high-scores", "general");
  server.settle();
  CHECK(channel_names(finn, guild) ==
        Names{"Text Channels", "general", "high-scores", "clips-and-highlights", "Voice Channels", "Lobby", "Gaming"});

  open_server_menu(ana);
  ana.click("Create Event");
  ana.click("Next");
  ana.type("Finals");
  ana.key(toolkit::Key::Enter);
  ana.click("Create Event");
  finn.click("Events");
  CHECK(finn.shows("Finals"));
  finn.key(toolkit::Key::Escape);

  open_server_menu(finn);
  CHECK_FALSE(finn.shows("Create Category"));
  finn.click("Leave Server");
  CHECK(store::guild(finn.app.store(), guild));  // not before the question is answered
  finn.click("Leave Server");
  CHECK_FALSE(store::guild(finn.app.store(), guild));
}

TEST_CASE("a refused invite is told and can be corrected") {
  testing::Server server;
  SignedIn finn{server, "finn"};
  join(finn, "kitche");
  CHECK(finn.shows("The invite is invalid or has expired."));
  finn.click("Invite link");
  finn.key(toolkit::Key::End);
  finn.type("n");
  finn.click("Join Server");
  CHECK(app::place(finn.app).guild.has_value());
}

TEST_CASE("a channel that may not be moved goes back to its place") {
  testing::Server server;
  SignedIn finn{server, "finn"};
  join(finn, "kitchen");
  const Snowflake guild = *app::place(finn.app).guild;
  const Names before = channel_names(finn, guild);
  ui::sidebar::reorder_channel(finn.app, channel_named(finn, guild, "general"),
                               channel_named(finn, guild, before.back()), true);
  CHECK(channel_names(finn, guild) != before);
  CHECK(finn.shows("Couldn't move the channel"));
  CHECK(channel_names(finn, guild) == before);
}
