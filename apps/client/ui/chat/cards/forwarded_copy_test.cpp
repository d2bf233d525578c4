#include <doctest/doctest.h>

#include "backend/commands/requests.h"
#include "base/json/parse.h"
#include "store/messages.h"
#include "testing/client.h"
#include "ui/chat/cards/forwarded_copy.h"

namespace ui::chat {

TEST_CASE("a forwarded copy shows what an application built into it, whose buttons ask nobody") {
  testing::Client client;
  auto message = *json::parse_as<Message>(
      R"({"id":"99","channel_id":"14","author":{"id":"1001"},"message_reference":{"type":1},"message_snapshots":[)"
      R"({"message":{"components":[{"type":17,"components":[{"type":10,"content":"Soup of the day"},)"
      R"({"type":1,"components":[{"type":2,"style":1,"label":"Order","custom_id":"o"}]}]}]}}]})");
  store::apply_message_create(client.app.store(), message);
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) { draw_forwarded_copies(client.app, ui, message); });
  };
  client.screen.frames(2, draw);
  CHECK(client.screen.painted("Soup of the day"));
  client.screen.click("Order", draw);
  CHECK_FALSE(client.has_sent<commands::HttpRequest>());
}

}
