#include <doctest/doctest.h>

#include "app/chat_orders.h"
#include "backend/commands/messages.h"
#include "store/channels.h"
#include "store/messages.h"
#include "testing/client.h"
#include "ui/composer/composer.h"
#include "ui/widgets/names.h"

namespace ui::composer {
namespace {

struct Fixture {
  testing::Client client;
  Snowflake channel{12};

  Fixture() {
    client.open_channel(channel);
    client.screen.event(event::WindowFocus{true});
    frames(3);
  }

  void draw(Context& ctx) {
    const Panel bottom{.side = Panel::Bottom, .id = Id::of("box"), .line = false, .fit = true};
    bottom.show(ctx, [&](Ui& ui) { composer::draw(client.app, ui, *store::channel(client.app.store(), channel)); });
  }
  void frames(int n = 1) {
    client.screen.frames(n, [&](Context& ctx) { draw(ctx); });
  }
  void click(std::string_view label) {
    client.screen.click(label, [&](Context& ctx) { draw(ctx); });
    frames();
  }
  void key(Key key, Modifiers modifiers = {}) {
    client.screen.key(key, modifiers);
    frames(2);
  }
  void type(std::string_view text) {
    client.screen.type(text);
    frames(2);
  }
  std::string& text() { return draft(client.app, channel); }
};

}

TEST_CASE_FIXTURE(Fixture, "what one types goes to the message box, and Enter sends it") {
  type("ping");
  key(Key::Enter, {.shift = true});
  type("pong ");
  CHECK(text() == "ping\npong ");
  CHECK(client.has_sent<commands::SendTyping>());
  key(Key::Enter);
  CHECK(text().empty());
  CHECK(client.sent<commands::SendMessage>().message.content == "ping\npong");
  CHECK(store::history(client.app.store(), channel)->messages.back().pending);
}

}
