/*
 * Drives the whole client without a window and checks what it paints and stores. Two cases sign in
 * to a test server and walk through the pages with visit_every_page, once for each look. The other
 * two build a WholeClient, which starts a demo session on a network thread of its own. There a
 * test acts, then draws frames until the store shows the result or the time runs out, because the
 * work goes on in run_frame and on that thread.
 */
#include <doctest/doctest.h>

#include "app/account/session.h"
#include "app/messages/message_actions.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/wishes/channel_settings.h"
#include "app/wishes/settings.h"
#include "backend/link.h"
#include "main/frame_steps.h"
#include "store/channels.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/toolkit_style.h"
#include "testing/cage.h"
#include "testing/demo_account.h"
#include "testing/every_list.h"
#include "testing/look.h"
#include "testing/signed_in.h"
#include "testing/walk.h"
#include "text/i18n.h"
#include "toolkit/testing.h"
#include "ui/guild_pages/guild_pages.h"
#include "ui/settings/pages.h"
#include "ui/settings/window.h"
#include "ui/settings_frame/window.h"

namespace {

using discord::model::Message, discord::model::Snowflake;
using toolkit::Context, toolkit::Key;

// The program with the demo's data, and with everything but a window.
struct WholeClient {
  // Declared before app, whose initializer takes screen.ctx(); in the other order app would get
  // the context of a harness that isn't built yet.
  toolkit::testing::Harness screen;
  app::App app{screen.ctx(), backend::spawn_network_thread(true)};

  WholeClient() {
    fonts::install_fonts(screen.ctx(), "en-US");
    palette::apply(palette::for_theme("dark"), screen.ctx());
    app.state<app::Session>().demo = true;
    app::start_session(app, {}, "demo");
    // The tests walk guild_order and open views right away, so the constructor returns only once
    // the demo's servers have arrived and a channel is open.
    REQUIRE(frames_until([&] { return !app.store()->guild_order.empty() && app::place(app).channel; }));
  }

  void frame() {
    screen.frame([&](Context& ctx) { client::run_frame(app, ctx); });
  }
  void frames(int n) {
    while (n-- > 0) frame();
  }

  // Waits up to 20 seconds, since people in the demo take their time to answer.
  bool frames_until(auto&& condition) {
    using Clock = std::chrono::steady_clock;
    for (const auto end = Clock::now() + std::chrono::seconds(20); Clock::now() < end;) {
      frame();
      // Asked after the frame, so that the condition sees what this frame has changed.
      if (condition()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return false;
  }

  bool is_loaded(Snowflake channel) {
    const store::HistoryState* history = store::history(app.store(), channel);
    return history && history->loaded();
  }

  const Message* find(Snowflake channel, std::string_view content) {
    const store::HistoryState* history = store::history(app.store(), channel);
    if (!history) return nullptr;
    // Takes the first message with exactly this text. While that one is pending the result is
    // null, even if a later message has the same text. The pointer leads into the store's history,
    // so copy what you need before the next frame.
    const auto found = std::ranges::find(history->messages, content, &Message::content);
    return found == history->messages.end() || found->pending ? nullptr : &*found;
  }
};

// Every page of the three settings windows, of the home screen and of a server, with its select lists.
void visit_every_page(testing::SignedIn& client, Snowflake guild, const testing::Look& look) {
  constexpr toolkit::Vec2 ON_THE_PAGE{700, 400};
  const testing::Cage cage;
  app::App& app = client.app;
  toolkit::testing::Harness& screen = client.screen;
  using app::HomePage, ui::guild_pages::GuildPageKind;
  // Opens one page and tries it out. The title is compared in translation, since that is what gets
  // painted. A failed CHECK lets the walk go on to the next page, but double ids end the test
  // case.
  const auto visit = [&](const app::Action& open, const char* title) {
    CAPTURE(std::string(title));
    app.later(open);
    client.settle();
    CHECK(screen.painted(i18n::translate(title)));
    const std::string unreadable = look_at(client, look, "page");
    CHECK_MESSAGE(unreadable.empty(), unreadable);
    CHECK_NOTHROW(open_every_list(client, screen.ctx().layer_at(ON_THE_PAGE).value_or(toolkit::LayerId{}).id));
    screen.move(ON_THE_PAGE);
    screen.wheel({0, -5000});
    client.settle();
    REQUIRE_FALSE(testing::has_met_double_ids(screen.ctx()));
  };
  // Entries without a page are passed over, and so are those whose page has a run, as they aren't
  // visited by key.
  for (const auto& entry : ui::settings::pages())
    if (entry.page && !entry.page->run) visit(app::wishes::OpenUserSettings{entry.page->key}, entry.page->title);
  const auto tabs = app::wishes::server_settings_tabs(app, guild);
  REQUIRE(!tabs.empty());
  // The comparison goes through a string_view so that it compares characters, not pointers.
  for (const auto& tab : tabs)
    visit(app::wishes::OpenServerSettings{guild, tab.key},
          tab.key == std::string_view("COMMUNITY") ? "Community" : tab.title);
  // Walks over a copy, because each visit draws frames, and these may change the store's own list.
  // A server with 4 channels gets 12 visits, three tabs for each.
  for (const Snowflake channel : std::vector(app.store()->guild_channels.at(guild)))
    for (const char* tab : {"OVERVIEW", "PERMISSIONS", "INVITES"})
      visit(app::wishes::OpenChannelSettings{channel, tab}, "Overview");
  // The pages below aren't part of a settings window, so the one left open by the last visit has
  // to go first.
  app.later(ui::settings_frame::close);
  // Only the first entry spells out std::pair: the list takes its element type from it, and the
  // other entries convert to that type.
  for (const auto [kind, title] : {std::pair{GuildPageKind::Members, "Members"},
                                   {GuildPageKind::Boosts, "Server Boosts"},
                                   {GuildPageKind::Shop, "Server Shop"}})
    visit([=](app::App& app) { ui::guild_pages::open_guild_page(app, guild, kind); }, title);
  for (const auto [page, title] : {std::pair{HomePage::Friends, "Friends"},
                                   {HomePage::MessageRequests, "Message Requests"},
                                   {HomePage::Nitro, "Nitro"},
                                   {HomePage::Shop, "Shop"},
                                   {HomePage::Quests, "Quests"}})
    visit([=](app::App& app) { app::open_home_page(app, page); }, title);
}

}

TEST_CASE("the whole client: every page opens in the demo") {
  for (const testing::Look& look : testing::looks()) {
    // Server and client are made anew for each look, so nothing carries over from the last one.
    // The client is built on the server, so it is declared second and destroyed first.
    testing::Server server;
    testing::SignedIn me{server, testing::DEMO};
    put_on(me, look);
    visit_every_page(me, Snowflake{10}, look);
  }
}

TEST_CASE("the whole client: every page opens against the test server") {
  for (const testing::Look& look : testing::looks()) {
    testing::Server server;
    testing::SignedIn ana{server, "ana"};
    put_on(ana, look);
    visit_every_page(ana, discord::testing::KITCHEN, look);
  }
}

TEST_CASE("the whole client: every server, channel and conversation of the demo opens and scrolls") {
  WholeClient client;
  std::vector<Snowflake> channels(store::conversations(client.app.store()).begin(),
                                  store::conversations(client.app.store()).end());
  for (const Snowflake guild : client.app.store()->guild_order) {
    for (const Snowflake channel : client.app.store()->guild_channels.at(guild)) channels.push_back(channel);
  }
  // Keeps the loop below from passing just because the demo has hardly anything to open.
  CHECK(channels.size() > 10);
  for (const Snowflake id : channels) {
    CAPTURE(id.value);
    app::open_view(client.app, store::guild_of(client.app.store(), id), id);
    // Only a channel that holds messages and may be viewed is expected to load a history. For any
    // other, the wait below would use up its 20 seconds and fail.
    const bool has_messages =
        holds_messages(store::channel(client.app.store(), id)->type) && store::can_view_channel(client.app.store(), id);
    // The second pair of parentheses is needed, since doctest can't take apart an expression with
    // || in it.
    CHECK((!has_messages || client.frames_until([&] { return client.is_loaded(id); })));
    client.screen.move({700, 400});
    client.screen.wheel({0, 2000});
    client.frames(5);
    // Twice as far as the first turn and the other way, so the view is also pushed past the place
    // where it started.
    client.screen.wheel({0, -4000});
    client.frames(5);
  }
  app::open_guild(client.app, {});
  client.frames(3);
}

TEST_CASE("the whole client: what one types is sent and answered, can be edited and deleted") {
  constexpr Snowflake GENERAL{12};
  WholeClient client;
  app::open_view(client.app, Snowflake{10}, GENERAL);
  REQUIRE(client.frames_until([&] { return client.is_loaded(GENERAL); }));
  client.frames(3);

  client.screen.type("ping");
  // The typed text gets a frame of its own, so that it has been taken in before Enter arrives.
  client.frame();
  client.screen.key(Key::Enter);
  REQUIRE(client.frames_until([&] { return client.find(GENERAL, "ping"); }));
  // Copies the id at once, since the frames drawn below may move or replace the message. Editing
  // and deleting both go by this id.
  const Snowflake sent = client.find(GENERAL, "ping")->id;
  CHECK(client.frames_until([&] { return client.find(GENERAL, "pong! 🏓"); }));

  app::start_edit(client.app, GENERAL, sent);
  client.frames(3);
  // Only the addition is typed: the edit starts with the old text and the caret behind it, so
  // "ping" becomes "ping pong".
  client.screen.type(" pong");
  client.frame();
  client.screen.key(Key::Enter);
  CHECK(client.frames_until([&] { return client.find(GENERAL, "ping pong"); }));

  app::delete_message(client.app, GENERAL, sent);
  // Looks by id and not by text, so that only the removal of this very message counts.
  CHECK(client.frames_until([&] { return !store::message(client.app.store(), GENERAL, sent); }));
}
