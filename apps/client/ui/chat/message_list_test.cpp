#include "ui/chat/message_list.h"

#include <doctest/doctest.h>

#include "app/chat_orders.h"
#include "store/channels.h"
#include "store/messages.h"
#include "style/palette.h"
#include "testing/client.h"
#include "ui/widgets/names.h"

namespace {

using namespace ui;

constexpr Snowflake CHANNEL{12};

struct List {
  ::testing::Client client;

  List() { client.open_channel(CHANNEL); }
  void frames(int n = 1) {
    client.screen.frames(n, [&](Context& ctx) {
      CentralPanel{.frame = Frame{.fill = palette::current().bg_primary}}.show(ctx, [&](Ui& ui) {
        ui::chat::draw_message_list(client.app, ui, *store::channel(client.app.store(), CHANNEL));
      });
    });
  }
  const std::vector<Message>& messages() { return store::history(client.app.store(), CHANNEL)->messages; }
};

}

TEST_CASE("message list: picture") {
  List list;
  list.frames(4);
  list.client.screen.save_picture("/tmp/chat/list.png");
  list.client.screen.move({600, 300});
  for (int i = 0; i < 8; ++i) {
    list.client.screen.wheel({0, 400});
    list.frames(12);
    list.client.screen.save_picture(fmt::format("/tmp/chat/list{}.png", i));
  }
}
