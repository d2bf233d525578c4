#include <doctest/doctest.h>

#include "app/navigation.h"
#include "discord/routes/channels.h"
#include "discord/testing/furniture.h"
#include "store/channels.h"
#include "testing/signed_in.h"
#include "ui/server/server_dialogs.h"

using discord::model::ChannelType, discord::testing::KITCHEN;

TEST_CASE("a refused channel keeps its name for another try, and a private one stays hidden from others") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  ui::server::open_create_channel(ana.app, KITCHEN, ChannelType::Text);
  ana.click("Private Channel");
  ana.type("Secret Sauce");
  server.fault(discord::routes::create_channel(KITCHEN, {}).path, {.status = 403, .code = 50013});
  ana.key(toolkit::Key::Enter);
  CHECK(ana.shows("Couldn't create it"));
  ana.key(toolkit::Key::Enter);
  CHECK(ana.shows("Created."));
  ana.screen.advance(1);
  CHECK(ana.shows("secret-sauce"));
  CHECK_FALSE(ben.shows("secret-sauce"));
}

TEST_CASE("a channel is deleted once the question is answered") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  const auto general = *app::place(ana.app).channel;
  ui::server::ask_to_delete_channel(ana.app, general);
  CHECK(ana.shows("Are you sure you want to delete #general?"));
  CHECK(store::channel(ben.app.store(), general));
  ana.key(toolkit::Key::Tab);
  ana.key(toolkit::Key::Enter);
  CHECK_FALSE(store::channel(ben.app.store(), general));
}

TEST_CASE("what somebody else has deleted meanwhile counts as deleted") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto general = *app::place(ana.app).channel;
  constexpr uint64_t UNKNOWN_CHANNEL = 10003;
  server.fault(discord::routes::delete_channel(general).path, {.status = 404, .code = UNKNOWN_CHANNEL});
  ui::server::ask_to_delete_channel(ana.app, general);
  ana.key(toolkit::Key::Tab);
  ana.key(toolkit::Key::Enter);
  CHECK(ana.shows("Channel deleted."));
}
