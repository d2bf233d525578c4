#include <doctest/doctest.h>

#include "app/home_page_answers.h"
#include "store/nitro.h"
#include "testing/signed_in.h"
#include "ui/accounts/own_popout.h"
#include "ui/main_frame/home_pages.h"
#include "ui/shop/nitro_banner.h"

namespace ui::shop {
namespace {

using app::HomePage;
using discord::testing::Fault;

struct Shopping {
  explicit Shopping(const char* name = "ana") : client(server, name) {}

  ::testing::Server server;
  ::testing::SignedIn client;
  std::string opened;

  void open(HomePage page) {
    app::open_home_page(client.app, page);
    server.settle();
  }

  // Without the rest of the window, and so without its question before a link.
  void open_alone(HomePage page) {
    client.draw_only = [&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) { main_frame::draw_home_page(client.app, ui); });
      if (const auto link = std::exchange(ctx.output().open_url, {})) opened = link->url;
    };
    open(page);
  }
};

}

TEST_CASE_FIXTURE(Shopping, "the orbs in one's own popout lead out of the server to the Shop") {
  accounts::own_popout::toggle(client.app, {{8, 730}, {360, 790}});
  server.settle();
  client.click("1,450 Orbs");
  client.click("Shop");
  CHECK_FALSE(app::place(client.app).guild);
  CHECK_FALSE(app::place(client.app).channel);
  CHECK(client.shows("Stargazer Bundle"));
  CHECK(client.shows("1,450"));
  CHECK_FALSE(client.shows("Switch Accounts"));
}

TEST_CASE_FIXTURE(Shopping, "the home sidebar leads to Nitro, the Shop and Quests") {
  open(HomePage::Friends);
  for (const auto& [row, heading] :
       {std::pair{"Nitro", "YOUR NITRO PERKS"}, {"Shop", "Night Sky"}, {"Quests", "Available Quests"}}) {
    client.click(row);
    CHECK_MESSAGE(client.shows(heading), std::string(row));
  }
}

TEST_CASE_FIXTURE(Shopping, "a page that failed says why and is asked for again; a loaded one is kept") {
  const struct {
    HomePage page;
    const char *path, *again, *loaded;
  } CASES[] = {{HomePage::Quests, "/quests/@me", "Try again", "Available Quests"},
               {HomePage::Shop, "/collectibles-shop", "Try again", "Night Sky"},
               {HomePage::Nitro, "/users/@me/billing/subscriptions", "Try Again", "Manage Subscription"}};
  for (const auto& [page, path, again, loaded] : CASES) {
    INFO(std::string(path));
    server.fault(path, {.status = 403});
    open(page);
    CHECK_FALSE(client.shows(loaded));
    client.click(again);
    CHECK(client.shows(loaded));

    server.fault(path, {.status = page == HomePage::Quests ? 403 : 503});
    open(page);
    CHECK(client.shows(loaded));
    CHECK(server.seen(path).size() == (page == HomePage::Quests ? 3 : 2));
  }
}

TEST_CASE_FIXTURE(Shopping, "a running subscription is Nitro: its price comes first") {
  open_alone(HomePage::Shop);
  CHECK(client.shows("€11.99 with Nitro"));
  CHECK(std::ranges::none_of(client.screen.texts(), [](auto& one) { return one.text == "€11.99"; }));
  client.click("Moonrise");
  CHECK(opened.ends_with("/shop#itemSkuId=8102"));

  open(HomePage::Nitro);
  CHECK(store::has_nitro(client.app.store()));
  open(HomePage::Shop);
  CHECK(client.shows("€11.99"));
  CHECK_FALSE(client.shows("€11.99 with Nitro"));
}

TEST_CASE_FIXTURE(Shopping, "Tab reaches the products that are out of sight") {
  open_alone(HomePage::Shop);
  for (int stop = 0; stop < 3 * 5; ++stop) client.key(Key::Tab);  // three collections: a banner and four products
  client.key(Key::Enter);
  CHECK(opened.ends_with("/shop#itemSkuId=8304"));
}

TEST_CASE("without a subscription the Nitro page offers one") {
  Shopping ben("ben");
  ben.open_alone(HomePage::Nitro);
  ben.client.click("Get Nitro");
  CHECK(ben.opened.ends_with("/nitro"));
  CHECK_FALSE(store::has_nitro(ben.client.app.store()));
}

TEST_CASE("a subscription that was cancelled ends, and doesn't renew") {
  discord::commerce::Subscription basic{.status = 1, .items = {{Snowflake{978380692553465866}}}};
  CHECK(plan_name(basic) == "Nitro Basic Monthly");
  CHECK(renewal_line(basic) == "Active");
  basic.current_period_end = "2025-03-15T10:00:00+00:00";
  CHECK(renewal_line(basic).starts_with("Renews on 1"));
  basic.status = 3;
  CHECK(renewal_line(basic).starts_with("Ends on 1"));
  basic.status = 1;
  basic.canceled_at = "2025-03-01T10:00:00+00:00";
  CHECK(renewal_line(basic).starts_with("Ends on 1"));
}

TEST_CASE("a quest is accepted once however fast one clicks, and can be again after a refusal") {
  Shopping ben("ben");
  constexpr char ENROLL[] = "/quests/7002/enroll";
  ben.open(HomePage::Quests);
  ben.server.fault(ENROLL, {.status = 403});
  ben.client.click("Accept Quest");
  CHECK_FALSE(ben.client.shows("Quest Accepted"));

  ben.server.fault(ENROLL, {.kind = Fault::Stall});
  ben.client.click("Accept Quest");
  ben.client.click("Accept Quest");
  ben.server.release();
  CHECK(ben.client.shows("Quest Accepted"));
  CHECK(ben.client.shows("0% complete"));
  REQUIRE(ben.server.seen(ENROLL).size() == 2);
  CHECK(ben.server.seen(ENROLL)[1].body.contains("sealed-7002"));
}

TEST_CASE_FIXTURE(Shopping, "watching a video accepts its quest, and reports nothing that wasn't played") {
  open(HomePage::Quests);
  client.click("Watch Video");
  CHECK(server.seen("/quests/7001/enroll").size() == 1);
  CHECK(client.screen.find("Close (progress so far is kept)"));
  client.key(Key::Escape);
  CHECK_FALSE(client.screen.find("Close (progress so far is kept)"));
  CHECK(server.seen("/quests/7001/video-progress").empty());

  client.click("Claimed Quests");
  CHECK(client.shows("Claimed Quests – 1"));
  CHECK(client.shows("FIRST HARVEST QUEST"));
}

}
