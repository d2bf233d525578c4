#include <doctest/doctest.h>

#include "app/navigation.h"
#include "discord/testing/edits.h"
#include "testing/signed_in.h"
#include "ui/server_events/event_wizard.h"

namespace ui::server_events {
namespace {

using discord::testing::KITCHEN, discord::testing::LOUNGE, discord::testing::WORKSHOP;

constexpr const char* EVENTS = "/guilds/100/scheduled-events";
constexpr Vec2 OUTSIDE{200, 600};

void plan_up_to_review(testing::SignedIn& planner) {
  open_wizard(planner.app, KITCHEN);
  planner.click("Next");
  planner.type("Soup night");
  planner.click("Next");
}

// A closed popup fades for a moment.
bool stays(testing::SignedIn& client, std::string_view text) {
  client.shows(text);
  client.screen.advance(1);
  return client.shows(text);
}

void click_at(testing::SignedIn& client, Vec2 place) {
  client.screen.move(place);
  client.frame();
  client.screen.press();
  client.frame();
  client.screen.release();
  client.frame();
}

TEST_CASE("events: a planned event reaches another member's sidebar and list, and leaves them when it is deleted") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  app::open_guild(ana.app, WORKSHOP);
  app::open_guild(ben.app, WORKSHOP);
  CHECK_FALSE(ben.shows("Events"));

  open_wizard(ana.app, WORKSHOP);
  ana.type("The shed");
  ana.key(Key::Enter);
  CHECK(ana.shows("Give your event a topic."));
  ana.type("Sharpening day");
  ana.key(Key::Enter);
  ana.click("Create Event");
  CHECK(ana.shows("Event created."));
  CHECK(ana.shows("Sharpening day"));

  ben.click("Events");
  CHECK(ben.shows("Sharpening day"));
  CHECK(ben.shows("The shed"));
  CHECK_FALSE(ben.shows("Create Event"));

  const std::string id(server.guild(WORKSHOP).collections["guild_scheduled_events"].back()["id"].text());
  server.ask("ana", "DELETE", "/guilds/200/scheduled-events/" + id);
  CHECK(ben.shows("There are no upcoming events."));
  CHECK_FALSE(ben.shows("Server Settings > Roles"));
  CHECK(ana.shows("Server Settings > Roles"));
  ben.key(Key::Escape);
  CHECK_FALSE(stays(ben, "Events"));
  ana.click("Server Settings > Roles");
  CHECK(ana.shows("Create Role"));
}

TEST_CASE("events: a refusal is told and keeps what was typed") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  plan_up_to_review(ana);
  server.fault(EVENTS, {.status = 400, .code = 30038, .message = "The calendar is full", .method = "POST"});
  ana.click("Create Event");
  CHECK(ana.shows("The calendar is full"));

  click_at(ana, OUTSIDE);
  const auto widgets = ana.screen.widgets();  // the title bar has a "Back" too
  const auto back = std::ranges::find(widgets.rbegin(), widgets.rend(), "Back", &WidgetNode::label);
  click_at(ana, back->rect.center());
  CHECK(stays(ana, "Soup night"));
  ana.click("Next");
  ana.click("Create Event");
  const json::Value event = server.guild(KITCHEN).collections["guild_scheduled_events"].back();
  CHECK(event["name"].text() == "Soup night");
  CHECK(id_from(event["channel_id"]) == LOUNGE);
}

TEST_CASE("events: what Escape closes is there again, what is cancelled isn't") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  open_wizard(ana.app, KITCHEN);
  ana.click("Next");
  ana.type("Soup");
  ana.key(Key::Escape);
  CHECK_FALSE(stays(ana, "Soup"));
  open_wizard(ana.app, KITCHEN);
  ana.settle();
  ana.type(" night");
  CHECK(ana.shows("Soup night"));
  ana.click("Cancel");
  open_wizard(ana.app, KITCHEN);
  CHECK(ana.shows("Where is your event?"));
}

TEST_CASE("events: half an event is there again, whatever has taken its place") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  app::open_guild(ana.app, KITCHEN);
  open_wizard(ana.app, KITCHEN);
  ana.click("Next");
  ana.type("Soup night");
  SUBCASE("another server's events") {
    app::open_guild(ana.app, WORKSHOP);
    open_list(ana.app, WORKSHOP);
    CHECK_FALSE(stays(ana, "Soup night"));
    ana.key(Key::Escape);
    app::open_guild(ana.app, KITCHEN);
  }
  SUBCASE("a reload") {
    ana.key(Key::R, {.ctrl = true});
  }
  open_list(ana.app, KITCHEN);
  CHECK_FALSE(stays(ana, "Soup night"));
  open_wizard(ana.app, KITCHEN);
  CHECK(ana.shows("Soup night"));
}

TEST_CASE("events: what was left while it was being created comes back only if it is refused") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  plan_up_to_review(ana);
  server.weather = [](const discord::testing::Seen& seen) {
    return seen.method == "POST" ? discord::testing::Fate::LateRequest : discord::testing::Fate::Fine;
  };
  ana.click("Create Event");
  bool is_refused = false, reloads = false;
  SUBCASE("closed") {}
  SUBCASE("closed, and refused") {
    is_refused = true;
  }
  SUBCASE("reloaded") {
    reloads = true;
  }
  SUBCASE("reloaded, and refused") {
    is_refused = reloads = true;
  }
  reloads ? ana.key(Key::R, {.ctrl = true}) : ana.key(Key::Escape);
  open_wizard(ana.app, KITCHEN);
  CHECK(ana.shows("Where is your event?"));
  ana.key(Key::Escape);
  if (is_refused) server.fault(EVENTS, {.status = 400, .code = 30038, .method = "POST"});
  server.weather = {};
  server.release();
  server.settle();
  open_wizard(ana.app, KITCHEN);
  CHECK(stays(ana, "Soup night") == is_refused);
}

TEST_CASE("events: the buttons don't move while the form is filled in") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  open_wizard(ana.app, KITCHEN);
  ana.click("Next");
  REQUIRE(ana.shows("Give your event a topic."));
  const Rect before = ana.screen.find("Next")->rect;
  ana.type("Soup night");
  CHECK_FALSE(ana.shows("Give your event a topic."));
  CHECK(ana.screen.find("Next")->rect == before);
}

TEST_CASE("events: the answer to a cancelled wizard leaves the next one alone") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  plan_up_to_review(ana);
  server.fault(EVENTS, {.kind = discord::testing::Fault::Stall, .method = "POST"});
  ana.click("Create Event");
  CHECK(ana.shows("Creating…"));
  ana.click("Cancel");
  open_wizard(ana.app, KITCHEN);
  server.release();
  CHECK(ana.shows("Event created."));
  CHECK(ana.shows("Where is your event?"));
}

TEST_CASE("events: the wizard notices that its channel is gone, and ends with a change of server") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  plan_up_to_review(ana);
  remove_channel(server.world, server.channel(LOUNGE));
  CHECK(ana.shows("Pick a channel for the event."));
  app::open_guild(ana.app, WORKSHOP);
  CHECK_FALSE(stays(ana, "Review"));
}

TEST_CASE("events: who may not create one gets the list, which can be tried again") {
  testing::Server server;
  testing::SignedIn ben{server, "ben"};
  server.fault(EVENTS, {.status = 403, .code = 50001});
  open_wizard(ben.app, KITCHEN);
  CHECK(ben.shows("Couldn't load the events."));
  ben.click("Try Again");
  CHECK(ben.shows("Happening now"));
  CHECK(ben.shows("Market morning"));
  click_at(ben, OUTSIDE);
  CHECK_FALSE(stays(ben, "Market morning"));
}

}
}
