#include <algorithm>

#include <doctest/doctest.h>

#include "app/file_choice.h"
#include "app/navigation.h"
#include "app/people/invites.h"
#include "app/wishes/servers.h"
#include "base/carried.h"
#include "base/files.h"
#include "local/data_folders.h"
#include "local/prefs/applied.h"
#include "store/channel_tree.h"
#include "store/guilds.h"
#include "testing/signed_in.h"
#include "ui/sidebar/channel_order.h"

extern "C" const base::CarriedFile carried_logo_png;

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
  client.screen.advance(1);  // a dialog fades
  REQUIRE(client.shows(other));
  const toolkit::Rect from = client.screen.find(row)->rect, to = client.screen.find(other)->rect;
  client.screen.move(from.center());
  client.screen.press();
  for (const float y : {from.center().y, from.max.y, to.max.y - 4}) {
    client.screen.move({from.center().x, y});
    client.frame();
  }
  client.screen.release();
  REQUIRE(client.shows(row));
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

TEST_CASE("in Streamer Mode, a clicked invite leads to its server without showing its code") {
  testing::Server server;
  SignedIn finn{server, "finn"};
  const prefs::Applied before = prefs::applied();
  prefs::set_applied({.streamer = {.streamer_mode = true}});
  finn.app.later(app::wishes::JoinServer{"https://discord.gg/kitchen"});
  CHECK(finn.shows("Join Server"));
  CHECK_FALSE(finn.shows("kitchen"));
  finn.click("Join Server");
  CHECK(app::place(finn.app).guild.has_value());
  prefs::set_applied(before);
}

TEST_CASE("two newcomers make a server, fill it, arrange it and part") {
  testing::Server server;
  server.world.add_person("gus", "gus");
  SignedIn gus{server, "gus"}, finn{server, "finn"};
  gus.click("Add a Server");
  gus.click("Gaming");
  gus.click("skip this question");
  gus.type("Arcade");
  gus.click("Create");
  REQUIRE(app::place(gus.app).guild);
  const Snowflake guild = *app::place(gus.app).guild;
  CHECK(store::guild(gus.app.store(), guild)->name == "Arcade");

  gus.click("Invite People");
  const std::string link = app::offered_invite(gus.app)->link;
  gus.key(toolkit::Key::Escape);
  join(finn, link);
  REQUIRE(app::place(finn.app).guild == guild);

  gus.click("Create Channel");  // the plus of the first category
  gus.type("High Scores");
  gus.key(toolkit::Key::Enter);
  CHECK(channel_names(finn, guild) ==
        Names{"Text Channels", "general", "clips-and-highlights", "high-scores", "Voice Channels", "Lobby", "Gaming"});

  drag_below(gus, "high-scores", "general");
  CHECK(channel_names(finn, guild) ==
        Names{"Text Channels", "general", "high-scores", "clips-and-highlights", "Voice Channels", "Lobby", "Gaming"});

  open_server_menu(gus);
  gus.click("Create Category");
  gus.type("Archive");
  gus.key(toolkit::Key::Enter);
  CHECK(channel_names(finn, guild).back() == "Gaming");  // an empty category shows only for those who can add channels
  drag_below(gus, "clips-and-highlights", "Archive");
  drag_below(gus, "Text Channels", "clips-and-highlights");
  CHECK(channel_names(finn, guild) == Names{"Voice Channels", "Lobby", "Gaming", "Archive", "clips-and-highlights",
                                            "Text Channels", "general", "high-scores"});
  gus.right_click("Text Channels");
  gus.click("Move to...");
  gus.click("First in List");
  CHECK(channel_names(finn, guild).front() == "Text Channels");

  open_server_menu(gus);
  gus.click("Create Event");
  gus.click("Next");
  gus.type("Finals");
  gus.key(toolkit::Key::Enter);
  gus.click("Create Event");
  finn.click("Events");
  CHECK(finn.shows("Finals"));
  finn.key(toolkit::Key::Escape);

  open_server_menu(finn);
  CHECK_FALSE(finn.shows("Create Category"));
  finn.click("Leave Server");
  CHECK(store::guild(finn.app.store(), guild));  // not before the question is answered
  finn.click("Leave Server");
  CHECK_FALSE(store::guild(finn.app.store(), guild));
  CHECK_FALSE(app::place(finn.app).guild);
}

TEST_CASE("a server is made with its icon, which an unreadable file does not replace") {
  testing::Server server;
  SignedIn finn{server, "finn"};
  const auto choose_icon = [&](std::string_view bytes) {
    const auto file = data_folders::cache() / "icon.png";
    REQUIRE(files::replace(file, bytes));
    finn.app.state<app::PresetFileChoice>().files = {file};
    finn.click("Upload a Server Icon");
  };
  finn.click("Add a Server");
  finn.click("Create My Own");
  finn.click("For me and my friends");
  choose_icon(carried_logo_png.text());
  choose_icon("no picture");
  finn.click("Create");
  const auto* guild = store::guild(finn.app.store(), app::place(finn.app).guild.value());
  CHECK(guild->name == "finn's server");
  CHECK_FALSE(guild->icon.empty());
}

TEST_CASE("a refused invite is told and can be corrected") {
  testing::Server server;
  SignedIn finn{server, "finn"};
  join(finn, "kitche");
  CHECK(finn.shows("The invite is invalid or has expired."));
  finn.type("n");
  finn.key(toolkit::Key::Enter);
  CHECK(app::place(finn.app).guild.has_value());
}

TEST_CASE("who joins a server that takes applications hears where to apply") {
  testing::Server server;
  server.guild(discord::testing::KITCHEN).record.set("features", json::list({"MEMBER_VERIFICATION_GATE_ENABLED"}));
  SignedIn finn{server, "finn"};
  join(finn, "kitchen");
  CHECK(finn.shows("Apply on Discord's website"));

  finn.key(toolkit::Key::Escape);
  const json::Value straight_in = server.ask("ana", "POST", "/channels/111/invites", json::object({{"flags", 8}})).body;
  join(finn, straight_in["code"].text());
  CHECK(app::place(finn.app).guild.has_value());
}

TEST_CASE("joining a server works on a service that doesn't say who is new there") {
  testing::Server server;
  SignedIn finn{server, "finn"};
  server.fault("/invites/kitchen", {.status = 200, .method = "POST"});
  join(finn, "kitchen");
  CHECK_FALSE(finn.shows("Apply on Discord's website"));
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
