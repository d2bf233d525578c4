/*
 * Hovers the last message, clicks the last of its quick reactions and checks that the same emoji
 * keeps its exact place, although the click changes which emoji are used most.
 */
#include <algorithm>

#include <doctest/doctest.h>

#include "store/messages.h"
#include "testing/signed_in.h"
#include "ui/expression/frequent_emoji.h"

TEST_CASE("quick reactions stay where one was clicked, though the last message moves up to make room for it") {
  using discord::testing::GENERAL, toolkit::Id, toolkit::Rect;
  testing::Server server;
  testing::SignedIn ben{server, "ben"};
  ben.shows("");
  const auto& texts = ben.screen.texts();
  const auto words = std::ranges::find_if(texts, [](const auto& each) { return each.text.contains("Half a loaf"); });
  REQUIRE(words != texts.end());
  ben.screen.move(words->rect.center());
  ben.shows("");

  // Copied before the click, which reorders the ranking: the emoji clicked comes last here and
  // first afterwards.
  const auto most_used = ui::expression::frequent_emoji(ben.app, 3);
  const std::vector<std::string> emoji(most_used.begin(), most_used.end());
  const auto message = store::history(ben.app.store(), GENERAL)->messages.back().id;
  // Finds a button by the id the toolbar gives it, made of the message and the emoji itself.
  const auto place = [&](const std::string& each) {
    return ben.screen.find(Id::of("message_tool", message, each))->rect;
  };
  const Rect last = place(emoji.back());
  ben.screen.move(last.center());
  ben.click(emoji.back());
  CHECK(ui::expression::frequent_emoji(ben.app, 3).front() == emoji.back());
  CHECK(place(emoji.back()) == last);
}
