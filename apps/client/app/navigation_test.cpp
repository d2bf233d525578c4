#include <doctest/doctest.h>

#include "app/frame.h"
#include "app/messages/message_actions.h"
#include "app/messages/read_marks.h"
#include "app/messages/removal.h"
#include "app/navigation.h"
#include "backend/commands/messages.h"
#include "backend/commands/servers.h"
#include "backend/events/messages.h"
#include "backend/events/session.h"
#include "backend/read_account.h"
#include "demo/data/ready.h"
#include "store/messages.h"
#include "store/read_states.h"
#include "testing/client.h"
#include "testing/signed_in.h"

using app::Snowflake;
namespace commands = backend::commands;
namespace events = backend::events;

namespace {

constexpr Snowflake LOUNGE{10}, CORNER{20}, GENERAL{12}, DEV{13}, CHAT{22}, THEMES{23}, PARTY{31};

void visit(testing::Client& client, std::initializer_list<Snowflake> channels) {
  for (const Snowflake channel : channels) {
    app::open_channel(client.app, channel);
    app::record_step(client.app, client.screen.ctx());
  }
}

}

TEST_CASE("a server opens with the channel one left it at, or with the first one may read") {
  testing::Client client;
  app::App& app = client.app;
  app::open_guild(app, CORNER);
  CHECK(app::place(app).channel == CHAT);
  app::open_channel(app, THEMES);
  app::open_guild(app, LOUNGE);
  CHECK(app::place(app).channel == GENERAL);
  app::open_guild(app, CORNER);
  CHECK(app::place(app).channel == THEMES);

  app::remove_channel(app, THEMES, store::AsOf::now());
  CHECK(app::place(app).channel == CHAT);
  app::open_guild(app, {});
  CHECK(app::place(app).home);
  CHECK_FALSE(app::place(app).channel);
}

TEST_CASE("a link to what only others may see leaves one where one is, and says so") {
  testing::Server server;
  testing::SignedIn ben{server, "ben"};
  app::go_to_channel(ben.app, discord::testing::PANTRY, store::Snowflake{7});
  CHECK(ben.shows("You do not have permission to view this channel."));
  CHECK(app::place(ben.app).channel == discord::testing::GENERAL);
}

TEST_CASE("a channel opens with the server that it belongs to, but a favourite among the favourites") {
  testing::Client client;
  app::App& app = client.app;
  app::open_guild(app, CORNER);
  app::open_channel(app, GENERAL);
  CHECK(app::place(app).guild == LOUNGE);
  app::open_view(app, app::FAVOURITES, CHAT);
  app::open_channel(app, GENERAL);
  CHECK(app::place(app).guild == app::FAVOURITES);
  app::open_home_page(app, app::HomePage::MessageRequests);
  CHECK_FALSE(app::place(app).channel);
}

TEST_CASE("a new session leaves open what one is reading, a home page too") {
  testing::Client client;
  const auto connect_again = [&] { client.receive(backend::read_ready(to_text(demo::build_ready_payload()))); };
  app::open_channel(client.app, DEV);
  connect_again();
  CHECK(app::place(client.app).channel == DEV);
  app::open_home_page(client.app, app::HomePage::Friends);
  connect_again();
  CHECK(app::place(client.app).home);
}

TEST_CASE("the way back skips channels that have gone") {
  testing::Client client;
  app::App& app = client.app;
  visit(client, {GENERAL, DEV, {14}});
  app::remove_channel(app, DEV, store::AsOf::now());
  app::go_back(app);
  CHECK(app::place(app).channel == GENERAL);
  app::record_step(app, client.screen.ctx());
  app::go_forward(app);
  CHECK(app::place(app).channel == Snowflake{14});
}

TEST_CASE("no step back leads to where one is, once what lay between has gone") {
  testing::Client client;
  app::App& app = client.app;
  visit(client, {{14}, GENERAL, DEV, GENERAL});
  app::remove_channel(app, DEV, store::AsOf::now());
  app::go_back(app);
  CHECK(app::place(app).channel == Snowflake{14});
  CHECK_FALSE(app::can_go_back(app));
}

TEST_CASE("the way back knows which home page it was, and doesn't lead to before the login") {
  testing::Client client;
  app::App& app = client.app;
  const auto frame = [&] { app::record_step(app, client.screen.ctx()); };
  app.state<app::Place>() = {};
  frame();
  app::open_home_page(app, app::HomePage::Shop);
  frame();
  CHECK_FALSE(app::can_go_back(app));

  app::open_home_page(app, app::HomePage::Quests);
  frame();
  app::open_view(app, LOUNGE, DEV);
  for (const auto page : {app::HomePage::Quests, app::HomePage::Shop}) {
    frame();
    app::go_back(app);
    CHECK(app::place(app).home);
    CHECK(app::place(app).page == page);
  }
  frame();
  app::go_forward(app);
  CHECK(app::place(app).page == app::HomePage::Quests);
}

TEST_CASE("reading a channel acknowledges it once; what is marked unread stays so until one leaves") {
  testing::Client client;
  app::App& app = client.app;
  CHECK(store::channel_unread(app.store(), PARTY));
  app::mark_channel_read(app, PARTY);
  CHECK(client.sent<commands::AckMessage>().channel == PARTY);
  CHECK_FALSE(store::channel_unread(app.store(), PARTY));
  client.forget_sent();
  app::mark_channel_read(app, PARTY);
  CHECK_FALSE(client.has_sent<commands::AckMessage>());

  client.open_channel(DEV);
  const Snowflake oldest = store::history(app.store(), DEV)->messages.front().id;
  app::mark_unread_from(app, DEV, oldest);
  CHECK(client.sent<commands::MarkUnread>().message == Snowflake{oldest.value - 1});
  CHECK(app.state<app::UnreadMarker>().shown);
}

TEST_CASE("nothing counts as new before the service has told what was read since the last run") {
  testing::Client client;
  app::App& app = client.app;
  const std::string ready = to_text(demo::build_ready_payload());
  app.end(app::Lives::Account);
  app.store() = store::Store();
  client.receive(backend::read_snapshot(ready));
  app::open_channel(app, PARTY);
  CHECK(store::channel_unread(app.store(), PARTY));
  CHECK_FALSE(app.state<app::UnreadMarker>().shown);
  client.receive(backend::read_ready(ready));
  CHECK(app.state<app::UnreadMarker>().shown);
}

TEST_CASE("authors the store doesn't know are asked for, a hundred at a time") {
  testing::Client client;
  events::MessagesLoaded many{GENERAL, {}, std::vector<discord::model::Message>()};
  for (uint64_t id = 5000; id < 5250; ++id)
    many.messages->push_back({.id = {id}, .channel_id = GENERAL, .author = {.id = {id}, .username = "x"}});
  client.receive(std::move(many));
  CHECK(client.sent<commands::RequestGuildMembers>().users.size() == 50);
}
