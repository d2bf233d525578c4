#include <doctest/doctest.h>

#include "app/navigation.h"
#include "app/people/invites.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "base/json/parse.h"
#include "discord/testing/edits.h"
#include "local/prefs/applied.h"
#include "store/channels.h"
#include "store/store.h"
#include "testing/signed_in.h"
#include "ui/invite/invite_dialog.h"

TEST_CASE("an invite is made anew with other limits and sent to a friend who is not in the server") {
  testing::Server server;
  const auto finn_id = server.person("finn").id, ana_id = server.person("ana").id;
  server.ask("ana", "PUT", "/users/@me/relationships/" + to_string(finn_id), json::object({}));
  server.ask("finn", "PUT", "/users/@me/relationships/" + to_string(ana_id), json::object({}));
  testing::SignedIn ana{server, "ana"}, finn{server, "finn"};
  ana.click("Invite People");
  const std::string first = app::offered_invite(ana.app)->link;
  ana.click("Edit invite link.");
  ana.click("No limit");
  ana.click("5 uses");
  ana.click("Generate a New Link");
  CHECK(ana.shows("Your invite link expires in 30 days, and can be used 5 times."));
  const std::string link = app::offered_invite(ana.app)->link;
  CHECK(link != first);

  ana.click("Invite");
  CHECK(ana.shows("Sent"));
  const auto* conversation = store::direct_message_with(finn.app.store(), ana_id);
  REQUIRE(conversation);
  app::open_view(finn.app, {}, conversation->id);
  CHECK(finn.shows(link));
}

TEST_CASE("a guest is invited to a voice channel alone, and becomes no member") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, finn{server, "finn"};
  const auto edit_link_to = [&](discord::model::Snowflake channel) {
    ui::invite::open_dialog(ana.app, channel);
    ana.click("Edit invite link.");
  };
  edit_link_to(discord::testing::GENERAL);
  CHECK_FALSE(ana.shows("Invite a Guest"));
  edit_link_to(discord::testing::LOUNGE);
  ana.click("Invite a Guest");
  ana.click("Generate a New Link");
  const std::string link = app::offered_invite(ana.app)->link;
  REQUIRE(link != "");
  CHECK(json::parse(server.seen("/channels/121/invites").back().body).value()["unique"].boolean());
  server.ask("finn", "POST", "/invites/" + link.substr(link.rfind('/') + 1));
  server.settle();
  CHECK(finn.app.store()->guilds.empty());
}

TEST_CASE("a group's link lasts a week at most") {
  testing::Server server;
  const json::Value group = json::list({server.person("ben").id, server.person("cleo").id});
  const json::Value made = server.ask("ana", "POST", "/users/@me/channels", json::object({{"recipients", group}})).body;
  testing::SignedIn ana{server, "ana"};
  ui::invite::open_dialog(ana.app, *discord::model::id_from(made["id"]));
  ana.click("Edit invite link.");
  ana.click("7 days");
  CHECK(ana.shows("30 minutes"));
  CHECK_FALSE(ana.shows("Never"));
}

TEST_CASE("a link that somebody revokes is offered no longer") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.click("Invite People");
  const std::string link = app::offered_invite(ana.app)->link;
  server.ask("ana", "DELETE", "/invites/" + link.substr(link.rfind('/') + 1));
  CHECK_FALSE(ana.shows(link));
  CHECK(ana.shows("The invite is invalid or has expired."));
}

TEST_CASE("whoever streams shows no link that they make") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  prefs::set_applied({.streamer = {.streamer_mode = true}});
  ana.click("Invite People");
  CHECK(ana.shows("•••"));
  CHECK_FALSE(ana.shows(app::offered_invite(ana.app)->link));
}

TEST_CASE("who is blocked is offered no invite") {
  testing::Server server;
  const auto finn = server.person("finn").id;
  server.ask("ana", "POST", "/users/@me/channels", json::object({{"recipients", json::list({finn})}}));
  testing::SignedIn ana{server, "ana"};
  ana.click("Invite People");
  REQUIRE(ana.shows("finn"));
  server.ask("ana", "PUT", "/users/@me/relationships/" + to_string(finn), json::object({{"type", 2}}));
  CHECK_FALSE(ana.shows("finn"));
}

TEST_CASE("while friends are invited one after the other, none changes places") {
  testing::Server server;
  const auto befriend = [&](const char* name) {
    server.ask("ana", "PUT", "/users/@me/relationships/" + to_string(server.person(name).id), json::object({}));
    server.ask(name, "PUT", "/users/@me/relationships/" + to_string(server.person("ana").id), json::object({}));
  };
  for (const char* name : {"finn", "eve"}) befriend(name);
  remove_member(server.world, server.guild(discord::testing::KITCHEN), server.person("eve").id);
  testing::SignedIn ana{server, "ana"};
  const auto top_of = [&](std::string_view name) {
    ana.settle();
    float top = -1;
    for (const auto& painted : ana.screen.texts())
      if (painted.text == name) top = painted.rect.min.y;
    return top;
  };
  ana.click("Invite People");
  REQUIRE(top_of("Eve") < top_of("finn"));
  app::send_offered_invite(ana.app, server.person("finn").id);
  REQUIRE(ana.shows("Sent"));
  CHECK(top_of("Eve") < top_of("finn"));
}

TEST_CASE("the people I write to most are offered an invite first") {
  testing::Client client;
  const auto draw = [&](toolkit::Context& ctx) { ui::invite::draw_dialog(client.app, ctx); };
  const auto top_of = [&](std::string_view name) {
    client.screen.frames(3, draw);
    for (const auto& painted : client.screen.texts())
      if (painted.text == name) return painted.rect.min.y;
    return 0.f;
  };
  ui::invite::open_dialog(client.app, {30});
  REQUIRE(top_of("pebble") < top_of("quill"));
  const auto& users = client.app.store()->users;
  const auto quill = std::ranges::find_if(users, [](const auto& user) { return user.second.username == "quill"; });
  const auto score = json::object({{"other_user_id", to_string(quill->first)}, {"communication_probability", 0.5}});
  client.receive(backend::events::RequestDone{client.sent<backend::commands::HttpRequest>().key,
                                              json::object({{"user_affinities", json::list({score})}})});
  CHECK(top_of("quill") < top_of("pebble"));
}
