/*
 * Drives the picker through the whole client by clicking labels, typing and pressing keys, then
 * checks drafts, sent commands and what is on the screen. Tests with Window run one client and
 * hand it its answers themselves. Those with SignedIn talk to a testing::Server, so that what one
 * user does can be seen by another.
 */
#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "app/pages.h"
#include "app/settings/expression_settings.h"
#include "backend/commands/messages.h"
#include "backend/commands/requests.h"
#include "base/json/reader.h"
#include "discord/routes/reactions.h"
#include "main/frame_steps.h"
#include "store/guilds.h"
#include "store/messages.h"
#include "testing/client.h"
#include "testing/signed_in.h"
#include "ui/composer/composer.h"
#include "ui/expression/emoji_popout.h"
#include "ui/expression/frequent_emoji.h"
#include "ui/expression/gif_picker.h"
#include "ui/expression/picker.h"

namespace ui::expression {
namespace {

constexpr Snowflake CHANNEL{12};

struct Window {
  // Runs after the members below are initialised, although they are declared later. Among those,
  // client has to stay ahead of app, which refers into it.
  Window() { frames(3); }
  void frames(int count = 3) {
    client.screen.frames(count, [this](Context& ctx) { client::run_frame(app, ctx); });
  }
  void click(std::string_view label) {
    client.screen.click(label, [this](Context& ctx) { client::run_frame(app, ctx); });
    // The picker puts much of its work off with app.later, so the effect of a click shows only in
    // the passes after it.
    frames();
  }
  const std::string& draft() { return app::draft(app, CHANNEL).text; }

  testing::Client client;
  App& app = client.app;
};

}

TEST_CASE("a picked emoji goes to the cursor of the message box") {
  Window window;
  window.click("Select emoji");
  window.click("grinning");
  CHECK(window.draft() == "😀");
  CHECK_FALSE(is_picker_open(window.app, Tab::Emoji));
  CHECK(window.client.screen.ctx().has_focus(app::message_box(window.app, CHANNEL)));

  window.click("Select emoji");
  // The colons and the space at the end must not keep the name from being found.
  window.client.screen.type(":octopus: ");
  window.frames();
  // Shows that the list is filtered before Enter is pressed, which then picks from what is left.
  CHECK_FALSE(window.client.screen.find("grinning"));
  window.client.screen.key(Key::Enter);
  window.frames();
  CHECK(window.draft() == "😀🐙");

  window.click("Select emoji");
  window.client.screen.type("pizza");  // that word also finds the mushroom before it
  window.frames();
  window.client.screen.key(Key::Enter);
  window.frames();
  // The pizza must win over the mushroom, although the mushroom stands before it.
  CHECK(window.draft() == "😀🐙🍕");
}

TEST_CASE("nothing moves under the pointer that picks several emoji") {
  Window window;
  window.click("Select emoji");
  const float before = window.client.screen.find("grinning")->rect.min.y;
  // Each of these changes the recent emoji while the picker is open. The sections on screen must
  // not take that up yet, or the next click would hit another emoji.
  for (const char* used : {"🐙", "🐢", "🐬"}) note_emoji_used(window.app, used);
  window.frames();
  CHECK(window.client.screen.find("grinning")->rect.min.y == before);
}

TEST_CASE("an emoji is offered once, with and without its variation selector") {
  ::testing::Client client;
  // Noted with the selector but listed without it, so both spellings count as one entry.
  note_emoji_used(client.app, "👍\uFE0F");
  CHECK(std::ranges::count(recent_emoji(client.app, 24), "👍") == 1);
  CHECK(std::ranges::count(recent_emoji(client.app, 24), "👍\uFE0F") == 0);
}

TEST_CASE("the picker closes on Escape, on its button and with its channel") {
  Window window;
  window.click("Select emoji");
  window.client.screen.key(Key::Escape);
  window.frames();
  CHECK_FALSE(is_picker_open(window.app, Tab::Emoji));

  window.click("Select emoji");
  // With the emoji tab open this leads to the GIFs instead of closing the picker. The second click
  // below finds its own tab open and closes it.
  window.click("Open GIF picker");
  CHECK(is_picker_open(window.app, Tab::Gifs));
  window.click("Open GIF picker");
  CHECK_FALSE(is_picker_open(window.app, Tab::Gifs));
}

TEST_CASE("a GIF is sent as its address") {
  Window window;
  window.click("Open GIF picker");
  // The home page and the trending view load the same route, so this one answer serves both clicks
  // below.
  window.client.answer("/gifs/trending-gifs",
                       json::list({json::object({{"url", "https://gifs/dance"}, {"width", 200}, {"height", 100}})}));
  window.click("Trending GIFs");
  // A tile is described by its url, so the address is the label to click.
  window.click("https://gifs/dance");
  CHECK(window.client.sent<commands::SendMessage>().message.content == "https://gifs/dance");
  CHECK_FALSE(is_picker_open(window.app, Tab::Gifs));
}

TEST_CASE("a favourite GIF that was a file in a message shows by a fresh address") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  app::refresh_expression_settings(ana.app);
  // Lets the account's settings arrive before a favourite is added to them.
  ana.settle();
  const std::string file = "https://cdn.discordapp.com/attachments/1/2/cat.gif";
  // The url is the bare address, while src carries an expired one. Only src may be exchanged for a
  // fresh address.
  app::change_favourite_gif(ana.app, {.url = file, .src = file + "?ex=65d903de&"}, true);
  ana.click("Open GIF picker");
  ana.click("Favorites");
  const auto asked = ana.screen.image_requests();
  // Compares the beginning only, since paint_gif adds its own ending to the address. The new ex
  // value shows that the address came from the server's answer.
  CHECK(std::ranges::any_of(asked, [&](const auto& address) { return address.starts_with(file + "?ex=ffffffff"); }));
}

TEST_CASE("a GIF search that failed is repeated with the next connection") {
  Window window;
  window.click("Open GIF picker");
  window.client.answer("/gifs/trending-gifs", std::unexpected(base::Error{"no network"}));
  window.click("Trending GIFs");
  CHECK(window.client.screen.painted("no network"));
  // Forgets the requests made so far, so that the next check sees only what the passes after the
  // failure send.
  window.client.forget_sent();
  window.frames();
  // The view asks for its GIFs in every pass, yet a failed load must not go out again each time.
  // Only the returned connection sets it off.
  CHECK_FALSE(window.client.asked("/gifs/"));
  app::gateway_returned(window.app);
  window.frames();
  CHECK(window.client.asked("/gifs/"));
}

TEST_CASE("without Nitro only the server's own stickers can be sent") {
  Window window;
  // Two servers with one sticker each: 71 belongs to guild 10 and 72 to guild 20.
  for (const char* stickers :
       {R"({"guild_id": "10", "stickers": [{"id": "71", "name": "wave", "format_type": 1}]})",
        R"({"guild_id": "20", "stickers": [{"id": "72", "name": "dance", "format_type": 1}]})"}) {
    json::Reader reader{std::string_view(stickers)};
    store::apply_guild_update(window.app.store(), reader, store::AsOf::now());
  }
  window.click("Open sticker picker");
  // Opening the picker may send requests of its own, which would spoil the check that the first
  // click sends nothing.
  window.client.forget_sent();
  window.click("dance");
  CHECK_FALSE(window.client.has_sent<commands::HttpRequest>());
  // The refused click left the picker open, so the other sticker can be clicked right away.
  window.click("wave");
  const auto request = window.client.sent<commands::HttpRequest>();
  CHECK(request.path == "/channels/12/messages");
  CHECK((*request.body)["sticker_ids"].items()[0].text() == "71");
}

TEST_CASE("a sticker arrives, and is the first to be offered again") {
  testing::Server server;
  testing::SignedIn dan{server, "dan"}, ben{server, "ben"};
  dan.click("Open sticker picker");
  // Without this the last check would prove nothing, as the section could have been there from the
  // start.
  REQUIRE_FALSE(dan.shows("Frequently Used"));
  // A reference into the draft, so the checks below see what sending did to it.
  auto& reply = app::draft(dan.app, discord::testing::GENERAL).reply;
  reply.message = store::history(dan.app.store(), discord::testing::GENERAL)->messages.back().id;
  server.fault("/channels/111/messages", {.status = 403, .method = "POST"});
  dan.click("Fresh Loaf");
  CHECK(reply.message);  // a refused message keeps its reply
  dan.click("Open sticker picker");
  // The fault was used up by the first attempt. This one is accepted, and with it the reply is
  // spent.
  dan.click("Fresh Loaf");
  CHECK_FALSE(reply.message);
  const auto* history = store::history(ben.app.store(), discord::testing::GENERAL);
  REQUIRE(history->messages.back().sticker_items.size() == 1);
  // The reply has to reach the other user as well, not just vanish from the sender's draft.
  CHECK(history->messages.back().message_reference);
  dan.click("Open sticker picker");
  CHECK(dan.shows("Frequently Used"));
}

TEST_CASE("the sticker picker opens with the stickers that a server has now") {
  Window window;
  // The guild and the sticker id stay the same and only the name changes, so the second turn fails
  // if the picker still shows what it had when it was first opened.
  for (const char* name : {"wave", "shrug"}) {
    const std::string stickers =
        fmt::format(R"({{"guild_id": "10", "stickers": [{{"id": "71", "name": "{}"}}]}})", name);
    json::Reader reader{std::string_view(stickers)};
    store::apply_guild_update(window.app.store(), reader, store::AsOf::now());
    window.click("Open sticker picker");
    CHECK(window.client.screen.find(name));
    // Closes the picker, so that the next turn opens it anew.
    window.click("Open sticker picker");
  }
}

TEST_CASE("a search shows its first emoji, wherever the picker was scrolled to") {
  Window window;
  window.click("Select emoji");
  window.click("Nature");
  // Makes sure that the jump really took the emoji out of view; otherwise finding it after the
  // search would say nothing.
  REQUIRE_FALSE(window.client.screen.find("grinning"));
  window.client.screen.type("n");
  window.frames();
  CHECK(window.client.screen.find("grinning"));
}

TEST_CASE("the emoji picker's foot names the emoji under the pointer, and after a search the one that Enter picks") {
  Window window;
  const auto names = [&](const char* emoji) {
    // Compares whole painted texts, so a longer text that merely contains the name doesn't count.
    return std::ranges::count(window.client.screen.texts(), emoji, &toolkit::testing::Harness::PaintedText::text) > 0;
  };
  window.click("Select emoji");
  window.client.screen.move(window.client.screen.find("grinning")->rect.center());
  window.frames();
  CHECK(names(":grinning:"));
  // Takes the pointer off the emoji, so that the foot has to follow the search and not the
  // pointer.
  window.client.screen.move({5, 5});
  window.client.screen.type("octo");
  window.frames();
  CHECK_FALSE(names(":grinning:"));
  CHECK(names(":octopus:"));
}

TEST_CASE("arrow keys lead from the search through the emoji, also beyond what is in view") {
  Window window;
  const auto press = [&](std::initializer_list<Key> keys) {
    for (const Key key : keys) {
      window.client.screen.key(key);
      window.frames();
    }
  };
  window.click("Select emoji");
  window.client.screen.type("cat");
  window.frames();
  // Two steps right and one left make one step right from where ArrowDown landed, so all of the
  // keys have to work for this emoji to be picked.
  press({Key::ArrowDown, Key::ArrowRight, Key::ArrowRight, Key::ArrowLeft, Key::Enter});
  CHECK(window.draft() == "😸");

  window.click("Select emoji");
  // Goes far enough to leave the visible rows. Which emoji that reaches doesn't matter, so the
  // check only asks whether the draft has grown beyond the first one.
  for (int i = 0; i < 40; ++i) press({Key::ArrowDown});
  press({Key::ArrowUp, Key::Enter});
  CHECK(window.draft().size() > std::string_view("😸").size());
}

TEST_CASE("any emoji can become a reaction") {
  Window window;
  ask_for_reaction(window.app, CHANNEL, {99}, {400, 100});
  window.frames();
  window.click("grinning");
  // The path is built by the same route function the client uses, so the test needn't spell out
  // how the emoji is encoded in it.
  CHECK(window.client.sent<commands::HttpRequest>().path ==
        discord::routes::set_own_reaction(CHANNEL, {99}, {.name = "😀"}, true).path);
}

}
