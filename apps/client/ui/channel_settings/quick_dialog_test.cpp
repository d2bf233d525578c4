#include <doctest/doctest.h>

#include "app/requests.h"
#include "app/wishes/channel_settings.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "store/channels.h"
#include "testing/client.h"
#include "ui/channel_settings/quick_dialog.h"

TEST_CASE("a group's new name survives a refusal, and only it is sent") {
  testing::Client client;
  const auto draw = [&](toolkit::Context& ctx) { ui::channel_settings::draw_quick_dialog(client.app, ctx); };
  const auto conversations = store::conversations(client.app.store());
  const auto group = std::ranges::find(conversations, discord::model::ChannelType::GroupDm,
                                       [&](auto id) { return store::channel(client.app.store(), id)->type; });
  REQUIRE(group != conversations.end());
  app::wishes::OpenChannelSettings{*group}(client.app);
  client.screen.frames(4, draw);
  CHECK_FALSE(client.screen.find("Delete Channel"));  // this would mean leaving the group
  client.screen.type("!");
  client.screen.frames(2, draw);
  for (int attempt = 0; attempt < 2; ++attempt) {
    client.screen.click("Save Changes", draw);
    const auto request = client.sent<backend::commands::HttpRequest>();
    CHECK(request.body == json::object({{"name", store::channel(client.app.store(), *group)->name + "!"}}));
    client.forget_sent();
    client.receive(backend::events::RequestDone{request.key, std::unexpected(app::ApiError{{"no"}})});
    client.screen.frames(2, draw);
  }
}
