#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "testing/client.h"

TEST_CASE("drafts: what another client has filed meanwhile comes to what was typed here, and replaces what wasn't") {
  constexpr app::Snowflake SOUPS{5}, BREADS{6};
  const app::AccountId ana{"https://here.example", {1}};
  testing::Client client;
  const auto file = [&](const char* soups, const char* breads) {
    drafts::Drafts written;
    written[SOUPS].text = soups;
    written[BREADS].text = breads;
    app::drafts_read(client.app, ana, drafts::to_text(written));
  };
  const auto type = [&](app::Snowflake channel, const char* text) {
    app::for_each_draft(client.app, [=](app::Snowflake place, app::Draft& draft) {
      if (place == channel) draft.text = text;
    });
  };
  file("leek", "rye");
  type(SOUPS, "leek and potato");
  file("leek?", "rye or oats");
  const drafts::Drafts& now = app::known_drafts(client.app, ana).drafts;
  CHECK(now.at(SOUPS).text == "leek?\nleek and potato");
  CHECK(now.at(BREADS).text == "rye or oats");

  type(BREADS, "wheat");
  file("leek?", "rye or oats");
  CHECK(now.at(BREADS).text == "wheat");
}

TEST_CASE("drafts: what was begun in a conversation that is still being made stays there") {
  constexpr app::Snowflake AWAITED{5}, MADE{6};
  testing::Client client;
  app::Draft& begun = app::draft(client.app, AWAITED);
  begun.files.push_back(drafts::attached({"cake.txt", {}}, 10));
  begun.outbox.scheduled.emplace_back("Tomorrow", 1);
  begun.put_away = {{.message = "A thread"}};
  app::move_draft(client.app, AWAITED, MADE);
  const app::Draft& moved = app::draft(client.app, MADE);
  CHECK(moved.files.size() == 1);
  CHECK(moved.outbox.scheduled.size() == 1);
  CHECK(moved.put_away.size() == 1);
}
