#include <algorithm>

#include <doctest/doctest.h>

#include "store/messages.h"
#include "testing/signed_in.h"
#include "ui/expression/frequent_emoji.h"

TEST_CASE("a quick reaction stays where it was clicked, so that a second click means the same") {
  using discord::testing::GENERAL, toolkit::Id, toolkit::Rect;
  testing::Server server;
  testing::SignedIn ben{server, "ben"};
  ben.shows("");
  const auto& texts = ben.screen.texts();
  const auto words = std::ranges::find_if(texts, [](const auto& each) { return each.text.contains("Take any chair"); });
  REQUIRE(words != texts.end());
  ben.screen.move(words->rect.center());
  ben.shows("");

  const auto most_used = ui::expression::frequent_emoji(ben.app, 3);
  const std::vector<std::string> emoji(most_used.begin(), most_used.end());
  const auto message = store::history(ben.app.store(), GENERAL)->messages.front().id;
  const auto place = [&](const std::string& each) {
    return ben.screen.find(Id::of("message_tool", message, each))->rect;
  };
  const Rect last = place(emoji.back());
  ben.screen.move(last.center());
  ben.click(emoji.back());
  CHECK(ui::expression::frequent_emoji(ben.app, 3).front() == emoji.back());
  CHECK(place(emoji.back()).min.x == last.min.x);
}
