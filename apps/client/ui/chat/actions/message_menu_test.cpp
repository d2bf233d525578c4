#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "discord/testing/edits.h"
#include "store/messages.h"
#include "testing/client.h"
#include "testing/signed_in.h"
#include "text/format/time_texts.h"
#include "ui/chat/actions/message_menu.h"
#include "ui/context_menu/context_menu.h"
#include "ui/widgets/remote_image.h"

namespace ui::chat {
namespace {

// What "Copy Text" puts on the clipboard.
std::string copied_text(const Message& message) {
  testing::Client client;
  client.open_channel(message.channel_id);
  store::apply_message_create(client.app.store(), message);
  open_message_menu(client.app, message.channel_id, message.id, {200, 0});
  std::string copied;
  const auto draw = [&](Context& ctx) {
    context_menu::draw(client.app, ctx);
    client.app.later([&](app::App& app) { copied += app.ctx().output().copied_text; });  // runs after the menu's action
  };
  client.screen.frames(2, draw);
  client.screen.click("Copy Text", draw);
  return copied;
}

}

TEST_CASE("the menu of a message that is being sent stays as it is when that has arrived") {
  using discord::testing::Fate;
  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"};
  server.weather = [](const auto& seen) { return seen.path.ends_with("/messages") ? Fate::LateRequest : Fate::Fine; };
  ana.type("Only crumbs.");
  ana.key(toolkit::Key::Enter);
  ana.right_click("Only crumbs.");
  CHECK(ana.shows("Delete Message"));
  server.release();
  CHECK_FALSE(ana.shows("Forward"));
  CHECK(server.channel(discord::testing::GENERAL).messages.back()["content"].text() == "Only crumbs.");
  ana.click("Delete Message");
  CHECK(ana.shows("Are you sure you want to delete this message?"));
}

TEST_CASE("a message is pinned by its menu, and unpinned again") {
  const struct {
    const char *entry, *answer;
    bool is_pinned;
  } STEPS[] = {{"Pin Message", "Oh yeah. Pin it", true}, {"Unpin Message", "Remove it please!", false}};
  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"};
  ana.type("Only crumbs.");
  ana.key(Key::Enter);
  const auto& messages = server.channel(discord::testing::GENERAL).messages;
  const size_t place = messages.size() - 1;
  for (const auto& [entry, answer, is_pinned] : STEPS) {
    ana.right_click("Only crumbs.");
    ana.click(entry);
    ana.click(answer);
    CHECK(messages[place]["pinned"].boolean() == is_pinned);
  }
}

TEST_CASE("what the service refuses isn't offered") {
  using namespace discord::testing;
  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"};
  const struct {
    const char *record, *words, *missing;
  } CASES[] = {
      {R"({"type": 7})", " joined the server. Say hi! 👋", "Reply"},
      {R"({"type": 3})", " started a call.", "Delete Message"},
      {R"({"type": 20, "content": "Now playing"})", "Now playing", "Forward"},
      {R"({"type": 20, "flags": 64, "content": "Just for you"})", "Just for you", "Reply"},
  };
  for (const auto& [record, words, missing] : CASES) {
    CAPTURE(missing);
    post_message(server.world, server.channel(GENERAL), server.person("ana"), *json::parse(record));
    ana.right_click(words);
    REQUIRE(ana.shows("Copy Text"));
    CHECK_FALSE(ana.shows(missing));
    ana.key(Key::Escape);
  }
}

TEST_CASE("the text of a forwarded message is copied") {
  Message message{.id = {99}, .channel_id = {13}};
  message.message_snapshots = {{{.content = "Keep me a slice"}}};
  CHECK(copied_text(message) == "Keep me a slice");
}

TEST_CASE("what an application has written into a card is copied, too") {
  Message message{.id = {99}, .channel_id = {13}, .author = {.id = {5}, .bot = true}, .content = "Done, <@7>"};
  message.mentions = {{.id = {7}, .username = "ada"}};
  message.embeds = {{.type = "rich",
                     .title = "Build 7",
                     .author = {{.name = "The builder"}},
                     .fields = {{.name = "Begun by", .value = "<@7>"}},
                     .footer = {{.text = "It ended"}},
                     .timestamp = "2024-03-01T12:00:00+00:00"},
                    {.type = "link", .title = "A page that the service found"}};
  message.components = {{.type = 17, .components = {{.type = 10, .content = "in 3 minutes"}}}};
  const std::string time = format::timestamp_label(message.embeds.front().timestamp);
  CHECK(copied_text(message) ==
        "Done, <@7>\nThe builder\nBuild 7\nBegun by\n@ada\nIt ended • " + time + "\nin 3 minutes");
}

TEST_CASE("a right-clicked picture can be copied and saved, one that wasn't can't") {
  constexpr Snowflake CHANNEL{13};
  testing::Client client;
  client.open_channel(CHANNEL);
  const Snowflake message = store::history(client.app.store(), CHANNEL)->messages.back().id;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      remember_image_target(ui, Rect::from_size({}, {100, 100}), "https://x.org/a.png?size=64", "https://x.org/a");
    });
    context_menu::draw(client.app, ctx);
  };
  const auto right_click = [&](Vec2 at) {
    client.screen.move(at);
    client.screen.press(PointerButton::Secondary);
    client.screen.frame(draw);
    client.screen.release(PointerButton::Secondary);
    client.screen.frame(draw);
    open_message_menu(client.app, CHANNEL, message, {200, 0});
    client.screen.frames(2, draw);
  };
  right_click({50, 50});
  for (const char* label : {"Copy Image", "Save Image", "Copy Link"}) CHECK(client.screen.find(label));
  right_click({150, 50});
  CHECK(client.screen.find("Copy Text"));
  CHECK_FALSE(client.screen.find("Copy Image"));
}

}
