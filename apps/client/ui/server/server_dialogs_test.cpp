/*
 * Tests creating and deleting channels through the dialogs, with signed-in clients that type and
 * click against a testing server. The server can refuse a request, hold it back or delay its
 * gateway, so the cases cover what the user sees before and after an answer. Where a second
 * client, ben, is signed in, it shows what reaches other people.
 */
#include <doctest/doctest.h>

#include "app/navigation.h"
#include "discord/routes/channels.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "store/channels.h"
#include "testing/signed_in.h"
#include "ui/server/server_dialogs.h"

using discord::model::ChannelType, discord::testing::Fate;
using discord::testing::KITCHEN, discord::testing::TEXT_CHANNELS;

TEST_CASE("a refused channel keeps its name for another try, and a private one stays hidden from others") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  ui::server::open_create_channel(ana.app, KITCHEN, ChannelType::Text);
  ana.type("Secret Sauce");
  ana.click("Private Channel");
  // Refuses one request only: the first Enter shows the error, and the second succeeds without the
  // name being typed again.
  server.fault(discord::routes::create_channel(KITCHEN, {}).path, {.status = 403, .code = 50013});
  ana.key(toolkit::Key::Enter);
  CHECK(ana.shows("Couldn't create it"));
  ana.key(toolkit::Key::Enter);
  CHECK(ana.shows("Created."));
  ana.screen.advance(1);
  CHECK(ana.shows("secret-sauce"));
  CHECK_FALSE(ben.shows("secret-sauce"));
}

TEST_CASE("a new channel of a private category says whose permissions it has") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ui::server::open_create_channel(ana.app, KITCHEN, ChannelType::Text, TEXT_CHANNELS);
  CHECK_FALSE(ana.shows("synced with category"));
  // The overwrite has the server's own id, which makes it the one for @everyone.
  const auto lock = json::list({json::object({{"id", KITCHEN}, {"deny", "1024"}})});
  change_channel(server.world, server.channel(TEXT_CHANNELS), json::object({{"permission_overwrites", lock}}));
  CHECK(ana.shows("Permissions synced with category: Text Channels"));
  ana.click("Private Channel");
  CHECK(ana.shows("Only selected members and roles"));
}

TEST_CASE("a channel is deleted once the question is answered") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  const auto general = *app::place(ana.app).channel;
  ui::server::ask_to_delete_channel(ana.app, general);
  CHECK(ana.shows("Are you sure you want to delete #general?"));
  CHECK(store::channel(ben.app.store(), general));
  // Holds back the DELETE alone, so the question has to vanish while its request is still
  // unanswered.
  server.weather = [](const auto& seen) { return seen.method == "DELETE" ? Fate::LateRequest : Fate::Fine; };
  // Shift+Tab steps back to the confirm button, and Enter presses it.
  ana.key(toolkit::Key::Tab, {.shift = true});
  ana.key(toolkit::Key::Enter);
  ana.screen.advance(1);  // a closed dialog fades
  CHECK_FALSE(ana.shows("Are you sure you want to delete #general?"));
  server.release();
  server.settle();
  CHECK_FALSE(store::channel(ben.app.store(), general));
}

TEST_CASE("a channel that I create or delete comes and goes at once, however late the gateway is") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  server.gateway.hold(true);
  ui::server::open_create_channel(ana.app, KITCHEN, ChannelType::Text);
  server.settle();
  ana.type("cellar");
  ana.key(toolkit::Key::Enter);
  // The test doesn't know the new id, so it finds the channel by name in the server's world.
  const auto is_cellar = [](const auto& entry) { return entry.second.record["name"] == "cellar"; };
  const auto cellar = std::ranges::find_if(server.world.channels, is_cellar);
  REQUIRE(cellar != server.world.channels.end());
  const auto id = cellar->first;
  // The gateway is held while this runs, so what the store knows can come only from the answers to
  // requests.
  const auto is_known_by_answer = [&] {
    server.settle();
    server.release();
    server.settle();
    return store::channel(ana.app.store(), id) != nullptr;
  };
  CHECK(is_known_by_answer());
  ui::server::delete_channel(ana.app, id);
  CHECK_FALSE(is_known_by_answer());
  // Now the late events for the creation and the deletion arrive, and they mustn't bring the
  // channel back.
  server.gateway.hold(false);
  server.settle();
  CHECK_FALSE(store::channel(ana.app.store(), id));
}

TEST_CASE("what somebody else has deleted meanwhile counts as deleted") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto general = *app::place(ana.app).channel;
  constexpr uint64_t UNKNOWN_CHANNEL = 10003;
  // The 404 is an error to the request, yet the dialog has to report success.
  server.fault(discord::routes::delete_channel(general).path, {.status = 404, .code = UNKNOWN_CHANNEL});
  ui::server::ask_to_delete_channel(ana.app, general);
  ana.key(toolkit::Key::Tab, {.shift = true});
  ana.key(toolkit::Key::Enter);
  CHECK(ana.shows("Channel deleted."));
}
