#include <doctest/doctest.h>

#include "app/messages/message_requests.h"
#include "app/navigation.h"
#include "app/people/friend_changes.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "backend/commands/relationships.h"
#include "backend/commands/requests.h"
#include "backend/events/relationships.h"
#include "backend/events/requests.h"
#include "backend/events/session.h"
#include "store/relationships.h"
#include "testing/client.h"
#include "testing/signed_in.h"
#include "toolkit/containers.h"
#include "ui/main_frame/frame_pieces.h"
#include "ui/main_frame/home_pages.h"

namespace {

using namespace toolkit;
using discord::model::Snowflake;
namespace commands = backend::commands;

constexpr Snowflake PEBBLE{1001}, BRISTLE{1003};

struct Home {
  ::testing::Client client;

  Home() { app::open_home_page(client.app, app::HomePage::Friends); }
  void draw(Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) { ui::main_frame::draw_home_page(client.app, ui); });
    ui::main_frame::draw_frame_pieces(client.app, ctx);
  }
  void frames() {
    client.screen.frames(3, [&](Context& ctx) { draw(ctx); });
  }
  void click(std::string_view label) {
    client.screen.click(label, [&](Context& ctx) { draw(ctx); });
    frames();
  }
  bool shows(std::string_view text) { return client.screen.painted(text); }
};

}

TEST_CASE("friends: words typed on the page look for a friend, and hide nobody on the next visit") {
  Home home;
  home.frames();
  home.client.screen.type("soup");
  home.frames();
  CHECK(home.shows("No one found with that name."));
  app::open_channel(home.client.app, Snowflake{12});
  app::open_home_page(home.client.app, app::HomePage::Friends);
  home.frames();
  CHECK_FALSE(home.shows("No one found with that name."));
}

TEST_CASE("friends: a new name shows at once without a common server, and in older messages too") {
  ::testing::Server server;
  ::testing::SignedIn finn{server, "finn"};
  const std::string ana = to_string(server.person("ana").id);
  server.ask("finn", "PUT", "/users/@me/relationships/" + ana);
  server.ask("ana", "PUT", "/users/@me/relationships/" + to_string(server.person("finn").id));
  const json::Value people = json::object({{"recipients", json::list({ana})}});
  const std::string conversation(server.ask("finn", "POST", "/users/@me/channels", people).body["id"].text());
  server.ask("ana", "POST", "/channels/" + conversation + "/messages",
             json::object({{"content", "Ask for <@" + ana + ">"}}));
  app::open_channel(finn.app, *discord::model::id_from(conversation));
  CHECK(finn.shows("@ana"));
  server.ask("ana", "PATCH", "/users/@me", json::object({{"global_name", "Anouk"}}));
  CHECK(finn.shows("Message @Anouk"));
  CHECK(finn.shows("Ask for @Anouk"));
}

TEST_CASE("friends: a request is accepted once, and waits for its answer") {
  Home home;
  home.frames();
  home.click("Pending");
  CHECK(home.shows("Received — 1"));
  home.click("Accept");
  const auto sent = home.client.sent<commands::UpdateFriend>();
  CHECK(sent.user == BRISTLE);
  CHECK(sent.add);
  CHECK_FALSE(home.client.screen.find("Accept"));
  home.client.receive(backend::events::FriendChangeDone{BRISTLE});
  home.frames();
  CHECK(home.client.screen.find("Accept"));
}

TEST_CASE("friends: a second click on a request's button doesn't answer the next request, which has moved there") {
  const char* answer = "Accept";
  SUBCASE("accepted") {}
  SUBCASE("ignored") {
    answer = "Ignore";
  }
  ::testing::Server server;
  for (const char* name : {"ben", "finn"})
    server.ask(name, "PUT", "/users/@me/relationships/" + to_string(server.person("ana").id));
  ::testing::SignedIn ana{server, "ana"};
  app::open_home_page(ana.app, app::HomePage::Friends);
  ana.click("Pending");
  ana.screen.move(ana.screen.find(answer)->rect.center());
  const auto answers_finn_after = [&](double seconds) {
    ana.screen.advance(seconds);
    ana.screen.press();
    ana.frame();
    ana.screen.release();
    ana.settle();
    return app::is_changing_friendship(ana.app, server.person("finn").id);
  };
  CHECK_FALSE(answers_finn_after(1));
  CHECK(store::relationship_type(ana.app.store(), server.person("ben").id) != store::RelationshipType::Incoming);
  CHECK_FALSE(answers_finn_after(0.35));
  CHECK(answers_finn_after(0.5));
}

TEST_CASE("friends: one who is removed is asked about first") {
  Home home;
  home.frames();
  const float row = home.client.screen.find("More")->rect.min.y;
  home.click("More");
  home.click("Remove Friend");
  CHECK_FALSE(home.client.has_sent<commands::UpdateFriend>());
  CHECK(home.shows("Remove 'Pebble'"));
  home.click("Remove Friend");
  CHECK(home.client.sent<commands::UpdateFriend>().user == PEBBLE);
  CHECK_FALSE(home.client.sent<commands::UpdateFriend>().add);
  CHECK(home.client.screen.find("More")->rect.min.y > row);  // Pebble's row shows a spinner instead
}

TEST_CASE("friends: a request by name is sent without its blanks, and the field empties when it arrived") {
  Home home;
  home.frames();
  home.click("Add Friend");
  home.client.screen.type("  octavia ");
  home.frames();
  home.click("Send Friend Request");
  CHECK(home.client.sent<commands::SendFriendRequestByName>().name == "octavia");
  home.client.receive(backend::events::FriendRequestSent{std::string("an earlier one")});
  home.frames();
  CHECK_FALSE(home.shows("Enter a username"));
  home.client.receive(backend::events::FriendRequestSent{std::string("octavia")});
  home.frames();
  CHECK(home.shows("Enter a username"));

  home.client.screen.type("finn");  // the field still has the keyboard
  home.frames();
  for (const bool is_first : {true, false}) {
    home.client.forget_sent();
    home.client.screen.key(Key::Enter);
    home.frames();
    CHECK(home.client.has_sent<commands::SendFriendRequestByName>() == is_first);
  }
}

TEST_CASE("friends: a name typed while another is on its way takes its place") {
  Home home;
  home.frames();
  home.click("Add Friend");
  for (const char* name : {"octavia", "finn"}) {
    home.client.screen.type(name);
    home.frames();
    home.client.screen.key(Key::Enter);
    home.frames();
    CHECK(home.client.sent<commands::SendFriendRequestByName>().name == name);
    home.client.forget_sent();
  }
}

TEST_CASE("a stranger's message shows beside the list and is answered there") {
  Home home;
  app::open_home_page(home.client.app, app::HomePage::MessageRequests);
  home.frames();
  CHECK(home.shows("Sent you a message"));
  const json::Value said =
      json::object({{"id", "1"}, {"author", json::object({{"id", "2"}})}, {"content", "hey <@1001> ||boo||\nmore"}});
  home.client.receive(
      backend::events::RequestDone{home.client.sent<commands::HttpRequest>().key,
                                   json::list({json::object({{"channel_id", "34"}, {"message_preview", said}})})});
  home.frames();
  CHECK(home.shows("hey @Pebble [SPOILER]"));
  home.click("Decline");
  CHECK(home.shows("There are no pending message requests."));
  const auto answer = home.client.sent<commands::HttpRequest>();
  CHECK(answer.path == "/channels/34/recipients/@me");
  home.client.receive(backend::events::RequestDone{answer.key, std::unexpected(app::ApiError{{"no"}})});
  home.frames();
  CHECK(home.shows("hey @Pebble [SPOILER]"));
}

TEST_CASE("Enter pressed twice accepts only the stranger whose name was there to see") {
  Home home;
  for (const Snowflake user : {PEBBLE, BRISTLE}) home.client.receive(backend::events::FriendNeedsConfirming{user});
  home.frames();
  home.client.screen.advance(1);
  for (int i = 0; i < 2; ++i) {
    for (const bool pressed : {true, false})
      home.client.screen.event(event::KeyPress{.key = Key::Enter, .pressed = pressed});
    home.frames();
  }
  CHECK(home.client.sent<commands::AcceptFriendRequest>().user == PEBBLE);
  CHECK(home.shows("Bristle"));
}

TEST_CASE("a friend who is gone needs no question whether to remove them") {
  Home home;
  home.frames();
  home.click("More");
  home.click("Remove Friend");
  CHECK(home.shows("Remove 'Pebble'"));
  home.client.receive(
      backend::events::Gateway{discord::gateway::Dispatch{"RELATIONSHIP_REMOVE", R"({"id": "1001", "type": 1})"}});
  home.frames();
  CHECK_FALSE(home.shows("Remove 'Pebble'"));
}

TEST_CASE(
    "friends: what was sent without an answer is called failed only if the gateway hasn't told that it happened") {
  struct Case {
    const char* what;
    Snowflake user;
    bool adds, is_told;
  };
  for (const auto& [what, user, adds, is_told] : {Case{"they are still a friend", PEBBLE, false, true},
                                                  {"they are a friend now", PEBBLE, true, false},
                                                  {"their request is still there", BRISTLE, false, true},
                                                  {"nothing is left between the two", {42}, false, false},
                                                  {"nobody was asked", {42}, true, true}}) {
    INFO(std::string(what));
    Home home;
    home.client.receive(backend::events::FriendChangeDone{user, "no answer", adds});
    CHECK(home.client.app.state<app::Toasts>().list.size() == is_told);
  }
}

TEST_CASE("friends: the menu leads to the profile and to the nickname") {
  Home home;
  home.frames();
  home.click("More");
  home.click("Profile");
  CHECK(home.client.asked(fmt::format("/users/{}/profile", PEBBLE.value)));
  home.client.screen.key(Key::Escape);
  home.frames();
  home.click("More");
  home.click("Add Friend Nickname");
  CHECK(home.shows("Reset Friend Nickname"));
}

TEST_CASE("friends: a row names the game before the custom status") {
  Home home;
  home.client.receive(backend::events::Gateway{discord::gateway::Dispatch{"PRESENCE_UPDATE", R"({
    "user": {"id": "1001"}, "status": "online", "activities": [
      {"type": 4, "name": "Custom Status", "state": "busy"}, {"type": 0, "name": "Chess"}, {"type": 0, "name": "Go"}]})"}});
  home.frames();
  CHECK(home.shows("+1"));
  CHECK_FALSE(home.shows("busy"));
}

TEST_CASE("declining the request that is open leads back to the requests") {
  Home home;
  home.client.open_channel(Snowflake{34});
  app::answer_message_request(home.client.app, Snowflake{34}, false);
  CHECK(app::place(home.client.app).page == app::HomePage::MessageRequests);
}
