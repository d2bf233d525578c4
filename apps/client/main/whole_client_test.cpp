#include <doctest/doctest.h>

#include "app/account/session.h"
#include "app/messages/message_actions.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "backend/link.h"
#include "main/frame_steps.h"
#include "store/channels.h"
#include "store/messages.h"
#include "style/fonts.h"
#include "style/toolkit_style.h"
#include "toolkit/testing.h"

namespace {

using discord::model::Message, discord::model::Snowflake;
using toolkit::Context, toolkit::Key;

// The program on the demo's world, with everything but a window.
struct WholeClient {
  toolkit::testing::Harness screen;
  app::App app{screen.ctx(), backend::spawn_network_thread(true)};

  WholeClient() {
    fonts::install_fonts(screen.ctx(), "en-US");
    palette::apply(palette::for_theme("dark"), screen.ctx());
    app.state<app::Session>().demo = true;
    app::start_session(app, {}, "demo");
    REQUIRE(frames_until([&] { return !app.store()->guild_order.empty() && app::place(app).channel; }));
  }

  void frame() {
    screen.frame([&](Context& ctx) { client::run_frame(app, ctx); });
  }
  void frames(int n) {
    while (n-- > 0) frame();
  }

  // The demo takes its time, as people do.
  bool frames_until(auto&& condition) {
    using Clock = std::chrono::steady_clock;
    for (const auto end = Clock::now() + std::chrono::seconds(20); Clock::now() < end;) {
      frame();
      if (condition()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return false;
  }

  bool is_loaded(Snowflake channel) {
    const store::HistoryState* history = store::history(app.store(), channel);
    return history && history->loaded;
  }

  const Message* find(Snowflake channel, std::string_view content) {
    const store::HistoryState* history = store::history(app.store(), channel);
    if (!history) return nullptr;
    const auto found = std::ranges::find(history->messages, content, &Message::content);
    return found == history->messages.end() || found->pending ? nullptr : &*found;
  }
};

}

TEST_CASE("the whole client: every server, channel and conversation of the demo opens and scrolls") {
  WholeClient client;
  std::vector<Snowflake> channels(store::conversations(client.app.store()).begin(),
                                  store::conversations(client.app.store()).end());
  for (const Snowflake guild : client.app.store()->guild_order) {
    for (const Snowflake channel : client.app.store()->guild_channels.at(guild)) channels.push_back(channel);
  }
  CHECK(channels.size() > 10);
  for (const Snowflake id : channels) {
    CAPTURE(id.value);
    app::open_view(client.app, store::guild_of(client.app.store(), id), id);
    const bool has_messages = holds_messages(store::channel(client.app.store(), id)->type);
    CHECK((!has_messages || client.frames_until([&] { return client.is_loaded(id); })));
    client.screen.move({700, 400});
    client.screen.wheel({0, 2000});
    client.frames(5);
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
  client.frame();
  client.screen.key(Key::Enter);
  REQUIRE(client.frames_until([&] { return client.find(GENERAL, "ping"); }));
  const Snowflake sent = client.find(GENERAL, "ping")->id;
  CHECK(client.frames_until([&] { return client.find(GENERAL, "pong! 🏓"); }));

  app::start_edit(client.app, GENERAL, sent);
  client.frames(3);
  client.screen.type(" pong");
  client.frame();
  client.screen.key(Key::Enter);
  CHECK(client.frames_until([&] { return client.find(GENERAL, "ping pong"); }));

  app::delete_message(client.app, GENERAL, sent);
  CHECK(client.frames_until([&] { return !store::message(client.app.store(), GENERAL, sent); }));
}
