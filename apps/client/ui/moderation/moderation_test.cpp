#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "backend/commands/requests.h"
#include "store/members.h"
#include "store/users.h"
#include "testing/client.h"
#include "testing/signed_in.h"
#include "ui/moderation/dialogs.h"
#include "ui/moderation/member_menu.h"
#include "ui/widgets/names.h"

namespace ui::moderation {
namespace {

constexpr Snowflake LOUNGE{10}, PEBBLE{1001}, ME{1000};

// The demo's own server, of which I am the owner.
struct Office {
  testing::Client client;
  std::function<void(Context&)> draw = [this](Context& ctx) {
    member_menu::draw(client.app, ctx);
    draw_dialogs(client.app, ctx);
  };

  void open_menu(Snowflake user) {
    member_menu::open(client.app, {LOUNGE, *store::user(client.app.store(), user)}, {200, 20});
    client.screen.frames(3, draw);
  }
  void click(std::string_view label) {
    client.screen.click(label, draw);
    client.screen.frames(2, draw);
  }
};

}

TEST_CASE("one's own menu holds nothing against oneself") {
  Office office;
  office.open_menu(ME);
  CHECK(office.client.screen.find("Change Nickname"));
  for (const char* label : {"Message", "Add Note", "Block"}) CHECK_FALSE(office.client.screen.find(label));
  CHECK_FALSE(office.client.screen.find("Kick You"));
}

TEST_CASE("a mention goes behind the draft, after a space") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const Snowflake ben = server.person("ben").id;
  ana.type("hi");
  ana.key(Key::Home);
  member_menu::open(ana.app, {discord::testing::KITCHEN, {.id = ben, .username = "ben"}}, {200, 20});
  server.settle();
  ana.click("Mention");
  CHECK(app::draft(ana.app, discord::testing::GENERAL) == "hi <@" + to_string(ben) + "> ");
}

TEST_CASE("a ban needs a reason, which stands in the server's log in English") {
  Office office;
  office.open_menu(PEBBLE);
  office.click("Ban Pebble");
  office.client.forget_sent();
  office.click("Ban");
  CHECK(office.client.screen.painted("Ban reason must be provided"));
  CHECK_FALSE(office.client.has_sent<backend::commands::HttpRequestWithReason>());

  office.click("Breaking server rules");
  CHECK_FALSE(office.client.screen.painted("Ban reason must be provided"));
  office.click("Ban");
  const auto sent = office.client.sent<backend::commands::HttpRequestWithReason>();
  CHECK(sent.request.path == "/guilds/10/bans/1001");
  CHECK(sent.reason == "Breaking server rules");
}

TEST_CASE("a nickname of spaces takes the old one away") {
  Office office;
  office.open_menu(ME);
  office.click("Change Nickname");
  office.client.screen.type("  ");
  office.click("Save");
  const auto sent = office.client.sent<backend::commands::HttpRequest>();
  CHECK(sent.path == "/guilds/10/members/@me");
  CHECK(to_text(*sent.body) == R"({"nick":null})");
}

}
