/*
 * Drives signed-in clients against a test server and checks the names, roles, states and focus
 * that a screen reader would get. A test usually calls listen first, then changes the server's
 * world or presses keys, lets the client settle, and reads the tree of the last frame. As the
 * tree's text has a line for each object, the helpers can pick out a single message or count how
 * often something is told. The server belongs to one test, so faults and weather set there don't
 * reach the next.
 */
#include <algorithm>

#include <doctest/doctest.h>

#include "app/events/session_events.h"
#include "app/messages/drafts.h"
#include "app/messages/read_marks.h"
#include "base/json/parse.h"
#include "discord/testing/edits.h"
#include "testing/heard.h"
#include "toolkit/keyboard.h"

namespace {

using testing::heard;
using toolkit::Key;
namespace furniture = discord::testing;
namespace gateway = discord::gateway;

// Puts the message straight into the server's world, without a request by the author. `fields`
// must be valid JSON, as the parsed result is used unchecked. The client has to settle before it
// can tell the message.
void post(testing::Server& server, const char* author, std::string_view fields) {
  post_message(server.world, server.channel(furniture::GENERAL), server.person(author), *json::parse(fields));
}

// Counts without overlaps: "aa" is in "aaa" once. `part` mustn't be empty, or the search would
// stay at the same place forever.
size_t count(std::string_view text, std::string_view part) {
  size_t found = 0;
  for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + part.size())) ++found;
  return found;
}

// The line that starts with `begin`.
std::string line_of(const std::string& text, std::string_view begin) {
  const size_t at = text.find(begin);
  // If no line break follows, the length is far too large, and substr stops at the end of the
  // text. Without a match the result is empty, so a check for contained words fails rather than
  // throws.
  return at == text.npos ? std::string() : text.substr(at, text.find('\n', at) - at);
}

// The name of the focused object.
std::string focused(testing::SignedIn& client) {
  const auto tree = testing::heard_window(client);
  const auto node = std::ranges::find_if(tree.nodes, &screen_reader::Node::is_focused);
  // Empty if nothing has the focus.
  return node == tree.nodes.end() ? std::string() : node->name;
}

}

TEST_CASE("spoilers are as covered for the ear as for the eye, and are told once they were clicked open") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  listen(ana);
  post(server, "ben", R"({"content": "<@1> it was ||the **gardener**|| and ||https://spoil.example/x||",
    "embeds": [{"type": "rich", "url": "https://spoil.example/x", "title": "The Butler", "description": "did it"}]})");
  ana.settle();
  CHECK(heard(ana).contains("it was [SPOILER] and [SPOILER]"));
  ana.click("Inbox");
  // The inbox must not give away the covered words either. The last two come from the embed, which
  // has the same link as the second cover.
  for (const char* hidden : {"gardener", "Butler", "did it"}) {
    INFO(std::string(hidden));
    CHECK_FALSE(heard(ana).contains(hidden));
  }
  ana.key(Key::Escape);
  SUBCASE("by a click") {
    ana.click("SPOILER");
    // The click opens the first cover, and the second one stays closed.
    CHECK(heard(ana).contains("it was the gardener and [SPOILER]"));
  }
  SUBCASE("by a key, and the message has the focus then") {
    ana.app.ctx().request_focus(ana.screen.find("SPOILER")->id);
    ana.key(Key::Enter);
    CHECK(focused(ana).contains("it was the gardener and [SPOILER]"));
  }
}

TEST_CASE("what an application built is told once, and behind its covers only when they were clicked") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  listen(ana);
  post(server, "ben", R"({"components": [{"type": 10, "content": "Soup of the day"},
    {"type": 17, "spoiler": true, "components": [{"type": 10, "content": "The butler"}]}]})");
  ana.settle();
  // Looked up again at each call, since the line changes once the cover is open.
  const auto message = [&] { return line_of(heard(ana), "ben, Soup"); };
  // The text starts the line and must not be repeated later in it.
  CHECK(count(message(), "Soup of the day") == 1);
  CHECK_FALSE(heard(ana).contains("The butler"));
  ana.click("SPOILER");
  CHECK(message().contains("The butler"));
}

TEST_CASE("a message that failed says so, and a reply whom and what it answers") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  listen(ana);
  const json::Value question =
      server.ask("ben", "POST", "/channels/111/messages", json::object({{"content", "**soup** or bread?"}})).body;
  const json::Value reference = json::object({{"message_id", question["id"]}});
  server.ask("cleo", "POST", "/channels/111/messages",
             json::object({{"content", "both"}, {"message_reference", reference}}));
  ana.settle();
  // The question was sent with asterisks for bold type, which are not read out.
  CHECK(heard(ana).contains("Cleo Marsh, both, Replying to ben: soup or bread?"));
  app::mark_channel_read(ana.app, furniture::GENERAL);
  ana.settle();
  // From here the server refuses to take messages in this channel, which makes the first one fail.
  server.fault("/channels/111/messages", {.status = 403, .code = 50013});
  ana.type("soup");
  ana.key(Key::Enter);
  CHECK(line_of(heard(ana), "ana, soup").contains("Failed to send."));
  // This applies to whichever request comes next, so "bread" is still waiting for its answer when
  // the line is read.
  server.weather = [](const auto&) { return discord::testing::Fate::LateRequest; };
  ana.type("bread");
  ana.key(Key::Enter);
  CHECK(line_of(heard(ana), "ana, bread").contains("Pending"));
}

TEST_CASE("Ctrl+K leads on from a profile, too, and what is typed then is for nobody there") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.click("Cleo Marsh");
  REQUIRE(ana.shows("Message @Cleo Marsh"));
  ana.key(Key::K, {.ctrl = true});
  ana.type("general");
  ana.key(Key::Enter);
  // A request to this path would mean that Enter had sent "general" to Cleo from the profile's
  // message field, as a direct conversation is opened there.
  CHECK(server.seen("/users/@me/channels").empty());
  ana.key(Key::Escape);
  // After Escape, the typed word must not turn up in the channel's message box either.
  CHECK(app::draft(ana.app, furniture::GENERAL).text.empty());
}

TEST_CASE("a lost connection is told once, however often it is tried, and so is its return") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  listen(ana);
  // Hands the client a report directly, and draws a frame each time, so that a repeated
  // announcement would have its chance to show.
  const auto report = [&](const gateway::Report& what) {
    app::connection_changed(ana.app, what);
    ana.frame();
  };
  for (int tries = 0; tries < 3; ++tries) {
    report(gateway::Disconnected{"lost"});
    report(gateway::Connecting{});
  }
  // Three losses and three new tries must leave a single notice.
  CHECK(count(heard(ana), "Reconnecting…") == 1);
  report(gateway::Connected{});
  report(gateway::Connected{});
  CHECK(count(heard(ana), "Connected") == 1);
}

TEST_CASE("who may not leave the settings yet hears why, and Tab goes on to the buttons") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  listen(ana);
  ana.click("User Settings");
  ana.click("Profiles");
  ana.click("Pronouns");
  ana.type("she");
  ana.key(Key::Escape);
  // Escape doesn't close the settings but moves the focus to the warning, from where Tab reaches
  // its two buttons in order.
  CHECK(focused(ana) == "Careful — you have unsaved changes!");
  ana.key(Key::Tab);
  CHECK(focused(ana) == "Reset");
  ana.key(Key::Tab);
  CHECK(focused(ana) == "Save Changes");
}

TEST_CASE("a search tells what Enter would pick, or that it finds nothing") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  listen(ana);
  // Lets a second pass first, so that a delayed notice is there. The notice's whole name must
  // match, not a part of it.
  const auto tells = [&](std::string_view text) {
    ana.screen.advance(1);
    ana.settle();
    return std::ranges::any_of(testing::heard_window(ana).nodes, [&](const screen_reader::Node& node) {
      return node.role == screen_reader::Role::Notice && node.name == text;
    });
  };
  ana.click("User Settings");
  ana.type("theme");
  CHECK(tells("Themes"));
  // This goes on after the first word, so the search is now for "themexyz".
  ana.type("xyz");
  CHECK(tells("No results found."));
}

TEST_CASE("the first field of a dialog's next step gets the keyboard from the button that led there") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  listen(ana);
  ana.click("Add a Server");
  while (focused(ana) != "Join a Server") ana.key(Key::Tab);
  // Pressed with the keyboard, since the test is about where the focus goes when the focused
  // button vanishes with its step.
  ana.key(Key::Enter);
  CHECK(focused(ana) == "Invite link");
}

TEST_CASE("a muted microphone is told as a state, by its key and by its button") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  listen(ana);
  const auto is_pressed = [&] {
    const auto nodes = testing::heard_window(ana).nodes;
    // The button must be in the tree, as the result of the search isn't checked.
    return std::ranges::find(nodes, "Mute", &screen_reader::Node::name)->is_checked;
  };
  CHECK(is_pressed() == false);
  ana.key(Key::M, {.ctrl = true, .shift = true});
  CHECK(heard(ana).contains("Microphone muted"));
  CHECK(is_pressed() == true);
  // Turns the sound off and on again. The microphone was muted before that and must still be muted
  // afterwards, which is told right after the sound's return.
  ana.key(Key::D, {.ctrl = true, .shift = true});
  ana.key(Key::D, {.ctrl = true, .shift = true});
  CHECK(heard(ana).contains("Sound on\nMicrophone muted"));
}

TEST_CASE("who can't write any more comes to the reason, in place of the message box") {
  testing::Server server;
  testing::SignedIn dan{server, "dan"};
  listen(dan);
  dan.type("half a word");
  // The timeout comes while the message box has the focus and holds a draft. Its end is so far off
  // that it is still running during the test.
  change_member(server.world, server.world.guilds.at(furniture::KITCHEN), server.person("dan").id,
                json::object({{"communication_disabled_until", "2099-01-01T00:00:00+00:00"}}));
  dan.settle();
  CHECK(focused(dan).starts_with("general: You are timed out until"));
}

TEST_CASE("an accepted friend request is told, and the keyboard goes on to the next one") {
  testing::Server server;
  // Two requests are needed: after the first is accepted, one must be left to receive the focus.
  for (const char* name : {"dan", "finn"})
    server.ask(name, "PUT", "/users/@me/relationships/" + to_string(server.person("ana").id));
  testing::SignedIn ana{server, "ana"};
  listen(ana);
  ana.click("Direct Messages");
  ana.click("Friends");
  ana.click("Pending");
  // Of the two buttons, the first is found, which is Dan's. That leaves finn for the last check.
  ana.app.ctx().request_focus(ana.screen.find("Accept")->id);
  ana.key(Key::Enter);
  CHECK(heard(ana).contains("You accepted Dan Okafor’s friend request."));
  CHECK(focused(ana) == "finn");
}

TEST_CASE("a picture is called by its description, in the chat and enlarged") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  listen(ana);
  post(server, "ben", R"({"content": "", "attachments": [{"id": "77", "filename": "a.png", "content_type": "image/png",
    "width": 200, "height": 100, "url": "https://pictures.test/a.png", "description": "A red door"}]})");
  ana.settle();
  // Counts images by their spoken name, so a picture called by its file name or address wouldn't
  // count.
  const auto pictures = [&] {
    return std::ranges::count_if(testing::heard_window(ana).nodes, [](const screen_reader::Node& node) {
      return node.role == screen_reader::Role::Image && node.name == "A red door";
    });
  };
  CHECK(pictures() == 1);
  // The control is labelled with the picture's address, including the size 200 by 100 from the
  // attachment.
  ana.app.ctx().request_focus(ana.screen.find("https://pictures.test/a.png?width=200&height=100")->id);
  ana.key(Key::Enter);
  // The picture in the chat stays in the tree beside the enlarged one.
  CHECK(pictures() == 2);
}
