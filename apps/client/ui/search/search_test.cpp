/*
 * Exercises message search from the text of a query up to the words on the screen. The first case
 * calls resolve_query directly. The others press keys and click as a signed-in user, then check
 * what is shown or what shown_search holds. The usual path is Ctrl+F for the focus, typing, then
 * Enter to send. A fault is set on the test server before the Enter that has to meet it, because a
 * search asks the service as soon as it is submitted.
 */
#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/pages.h"
#include "base/json/parse.h"
#include "discord/testing/edits.h"
#include "store/channels.h"
#include "testing/clicks.h"
#include "testing/signed_in.h"
#include "text/format/local_time.h"
#include "ui/search/filters.h"
#include "ui/search/search.h"

namespace {

using namespace discord::testing;
using toolkit::Key;

// Both flags are set, so the chord counts as the shortcut whichever of the two the client looks
// at.
constexpr toolkit::Modifiers CTRL{.ctrl = true, .command = true};

TEST_CASE("search: filters become ids and bounds, or a sentence that says what is wrong") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto resolve = [&](std::string_view query) {
    return ui::search::resolve_query(ana.app.store(), *store::channel(ana.app.store(), GENERAL), query);
  };
  // Local midnight at the start of a day in March 2024, as a snowflake. The expected bounds thus
  // move with the time zone in which the test runs.
  const auto midnight = [](int day) {
    return discord::model::snowflake_at(
        *format::from_local(std::chrono::local_days(std::chrono::year(2024) / 3 / day)));
  };

  // One query covers several rules: case and a leading @ or # don't matter in names, "forward" is
  // sent under the service's word "snapshot", pinned:TRUE wins over the later pinned:false, the
  // empty from: is dropped, and the remaining words are joined by a single blank.
  const auto filter = resolve("hot from:@BEN in:#Recipes has:forward pinned:TRUE pinned:false soup from:").value();
  CHECK(filter.content == "hot soup");
  CHECK(filter.author_id == std::vector{server.person("ben").id});
  CHECK(filter.channel_id == std::vector{RECIPES});
  CHECK(filter.has == std::vector<std::string>{"snapshot"});
  CHECK(filter.pinned == true);

  CHECK(resolve("mentions:ben")->mentions == std::vector{server.person("ben").id});
  // during: spans one local day, here from midnight(5) to midnight(6). after: begins only when the
  // named day is over, so for the same date its lower bound is midnight(6).
  CHECK(resolve("during:2024/03/05")->min_id == midnight(5));
  CHECK(resolve("during:2024/03/05")->max_id == midnight(6));
  CHECK(resolve("after:2024-03-05")->min_id == midnight(6));
  // Two upper bounds leave 1 March, which is both the first and the stricter one.
  CHECK(resolve("before:2024-03-01 before:2024-03-05")->max_id == midnight(1));
  // Snowflakes count from the start of 2015, so a date in 2014 excludes nothing and leaves no
  // lower bound.
  CHECK_FALSE(resolve("after:2014-01-01")->min_id);

  // The texts are compared as beginnings, so the entry for has: can stop after the first of the
  // listed values. The sentence for a person keeps the typed @, while the one for a channel drops
  // the #.
  const std::pair<const char*, const char*> REFUSED[] = {
      {"from:@nobody", "Couldn't find anyone called \"@nobody\"."},
      {"in:#cellar", "Couldn't find a channel called \"cellar\"."},
      {"has:gif", "has: can be image,"},
      {"before:2024-02-30", "\"2024-02-30\" isn't a date."},
      {"pinned:yes", "pinned: is true or false."},
      {"authorType:cat", "authorType: is user, bot or webhook."},
  };
  for (const auto& [query, text] : REFUSED) {
    CAPTURE(query);
    // error() may only be read when there is no value, so this has to stop the case rather than
    // just record a failure.
    REQUIRE_FALSE(resolve(query));
    CHECK(resolve(query).error().text.starts_with(text));
  }
}

TEST_CASE("search: a message is found by author and date, and Jump opens its channel") {
  testing::Server server;
  for (const char* name : {"ben", "cleo"})
    post_message(server.world, server.channel(RECIPES), server.person(name),
                 json::object({{"content", "Nettle soup"}}));
  testing::SignedIn ana{server, "ana"};

  // The field is still empty, so the list offers filters: ArrowDown and Enter take from:, and "be"
  // with Enter becomes "ben" and a blank.
  ana.key(Key::F, CTRL);
  ana.key(Key::ArrowDown);
  ana.key(Key::Enter);
  ana.type("be");
  ana.key(Key::Enter);
  // This row leaves the query as it is, so the typing goes on behind "from:ben ".
  ana.click("More filters");
  ana.type("after:2020-01-01 nettle");
  ana.key(Key::Enter);

  REQUIRE(ui::search::shown_search(ana.app));
  CHECK(ui::search::shown_search(ana.app)->query == "from:ben after:2020-01-01 nettle");
  CHECK(ana.shows("Nettle soup"));
  CHECK(ana.shows("1 Result"));
  CHECK(ana.screen.find("Search Kitchen Table")->rect.width() > 120);  // beside the results, too
  ana.click("Jump");
  CHECK(app::place(ana.app).channel == RECIPES);
  ana.click("Close Search");
  CHECK_FALSE(ui::search::shown_search(ana.app));
}

TEST_CASE("search: older hits follow below the first ones, until there are no more") {
  testing::Server server;
  // 52 hits make two full pages of 25 and a last one of 2, so "Load more" is needed twice.
  for (int i = 1; i <= 52; ++i)
    post_message(server.world, server.channel(RECIPES), server.person("ben"),
                 json::object({{"content", "nettle soup " + std::to_string(i) + "."}}));
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::F, CTRL);
  ana.type("nettle");
  ana.key(Key::Enter);
  REQUIRE(ana.shows("52 Results"));
  // Looks the hits up again on each call, by the question of the shown search. It dereferences
  // without a check, so a search has to be shown.
  const auto hits = [&] {
    return app::find_kept<ui::search::Hits>(ana.app, *ui::search::shown_search(ana.app)->question)->found.messages;
  };
  CHECK(hits().size() == 25);
  testing::scroll_and_click(ana, "Load more");
  CHECK(hits().size() == 50);

  // doctest runs the case from the top for each subcase, so both start with 50 hits loaded, and
  // both end in the check for "Load more" below.
  SUBCASE("") {
    testing::scroll_and_click(ana, "Load more");
    CHECK(hits().size() == 52);
    // The hits run from new to old, so the message posted first comes last.
    CHECK(hits().back().content == "nettle soup 1.");
  }
  SUBCASE("though the service has counted those that were deleted") {
    // Removes just the two hits that the third page would have brought. That page adds nothing,
    // and the total has to drop from 52 to 50 for "Load more" to go away.
    remove_messages(server.world, server.channel(RECIPES), [&](const json::Value& one) {
      return one["content"].text() == "nettle soup 1." || one["content"].text() == "nettle soup 2.";
    });
    testing::scroll_and_click(ana, "Load more");
    CHECK(ana.shows("50 Results"));
  }
  CHECK_FALSE(ana.shows("Load more"));
}

TEST_CASE("search: a hit that consists of a card shows all of its texts") {
  testing::Server server;
  // One card keeps its words in an embed, the other in nested components. Neither message has
  // content of its own, so the words can only appear if the hit draws the card.
  for (const char* card : {
           R"({"embeds": [{"type": "rich", "title": "Member warned", "description": "It was dan",
               "fields": [{"name": "Reason", "value": "cold soup"}]}]})",
           R"({"components": [{"type": 17, "components": [{"type": 10, "content": "Member warned"},
                                                          {"type": 10, "content": "It was eve"}]}]})",
       })
    post_message(server.world, server.channel(RECIPES), server.person("souschef"), *json::parse(card));
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::F, CTRL);
  // A filter without words finds both messages, so the case doesn't depend on how the service
  // matches text inside cards.
  ana.type("in:recipes");
  ana.key(Key::Enter);
  for (const char* words : {"Member warned", "It was dan", "Reason", "cold soup", "It was eve"}) {
    INFO(std::string(words));
    CHECK(ana.shows(words));
  }
}

TEST_CASE("search: Ctrl+F selects the old words, which the next ones replace") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  // The second round is the real test: if Ctrl+F left the old words unselected, "cake" would be
  // added to "nettle soup" instead of replacing it.
  for (const char* words : {"nettle soup", "cake"}) {
    ana.key(Key::F, CTRL);
    ana.type(words);
    ana.key(Key::Enter);
    REQUIRE(ui::search::shown_search(ana.app));
    CHECK(ui::search::shown_search(ana.app)->query == words);
  }
}

TEST_CASE("search: after a failure it is tried again, and the hits follow edits and deletions") {
  testing::Server server;
  const auto post = [&](const char* text) {
    const json::Value message =
        post_message(server.world, server.channel(RECIPES), server.person("ben"), json::object({{"content", text}}));
    return "/channels/112/messages/" + std::string(message["id"].text());
  };
  const std::string edited = post("nettle soup"), deleted = post("nettle tea");
  testing::SignedIn ana{server, "ana"}, ben{server, "ben"};
  // The fault is used up by the first search, so the second attempt in either subcase gets a
  // proper answer.
  server.fault("/guilds/100/messages/search", {.status = 403});
  ana.key(Key::F, CTRL);
  ana.type("nettle");
  ana.key(Key::Enter);
  CHECK(ana.shows("Search failed"));
  SUBCASE("by the user") {
    ana.click("Try Again");
  }
  SUBCASE("by itself, when a lost connection is back") {
    // The focus goes to the message box first, to show that a search which repeats itself doesn't
    // take the keyboard from someone who is writing.
    ana.app.ctx().request_focus(app::message_box(ana.app, GENERAL));
    server.settle();
    app::gateway_returned(ana.app);
    server.settle();
    CHECK(ana.app.ctx().has_focus(app::message_box(ana.app, GENERAL)));
  }
  REQUIRE(ana.shows("2 Results"));

  // The edit takes the searched word out of the message, yet the hit stays and shows the new text.
  // Only the deletion lowers the count from 2 to 1.
  server.ask("ben", "PATCH", edited, json::object({{"content", "dandelion soup"}}));
  server.ask("ben", "DELETE", deleted);
  CHECK(ana.shows("1 Result"));
  CHECK(ana.shows("dandelion soup"));
  CHECK_FALSE(ana.shows("nettle tea"));
}

TEST_CASE("search: the results and the query show only where was searched") {
  testing::Server server;
  post_message(server.world, server.channel(RECIPES), server.person("ben"), json::object({{"content", "Nettle soup"}}));
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::F, CTRL);
  ana.type("nettle");
  ana.key(Key::Enter);
  REQUIRE(ana.shows("1 Result"));
  // Leaving the server hides the search but doesn't end it: on the way back the results appear
  // without another Enter.
  app::open_guild(ana.app, WORKSHOP);
  CHECK_FALSE(ana.shows("1 Result"));
  CHECK_FALSE(ana.shows("nettle"));
  app::open_view(ana.app, KITCHEN, RECIPES);
  CHECK(ana.shows("1 Result"));
  CHECK(ana.shows("for \"nettle\""));
}

TEST_CASE("search: the keyboard goes from the field to the hits, and Escape closes them") {
  testing::Server server;
  // The message in General is the newer one and so the first hit. The second ArrowDown therefore
  // reaches the one in Recipes, which Enter opens.
  for (const auto channel : {RECIPES, GENERAL})
    post_message(server.world, server.channel(channel), server.person("ben"), json::object({{"content", "Nettles"}}));
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::F, CTRL);
  ana.type("nettles");

  SUBCASE("at once, also where they hide the field") {
    ana.screen.resize({700, 600});
    ana.key(Key::Enter);
    ana.key(Key::ArrowDown);
    ana.key(Key::ArrowDown);
    ana.key(Key::Enter);
    CHECK(app::place(ana.app).channel == RECIPES);
    ana.key(Key::Escape);
    CHECK_FALSE(ui::search::shown_search(ana.app));
  }
  SUBCASE("not by itself: a word that is added, with the blank before it, belongs to the search") {
    ana.key(Key::Enter);
    REQUIRE(ana.shows("2 Results"));
    // The space bar is sent as a key press and its blank as text. One blank in the final query
    // shows that the key adds none itself. The unchanged channel shows that no hit was opened, and
    // the empty draft that nothing went to the message box.
    ana.key(Key::Space);
    ana.type(" soup");
    ana.key(Key::Enter);
    CHECK(ui::search::shown_search(ana.app)->query == "nettles soup");
    CHECK(app::place(ana.app).channel == GENERAL);
    CHECK(app::draft(ana.app, GENERAL).text.empty());
  }
}

TEST_CASE("search: arrow down belongs to the menu that lies in front of the hits") {
  testing::Server server;
  post_message(server.world, server.channel(RECIPES), server.person("ben"), json::object({{"content", "Nettles"}}));
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::F, CTRL);
  ana.type("nettles");
  ana.key(Key::Enter);
  REQUIRE(ana.shows("1 Result"));
  testing::click_last(ana, "ana");
  REQUIRE(ana.shows("Switch Accounts"));
  // The hits answer ArrowDown as well, so the focus is compared with an entry of the menu: on a
  // hit it would mean that the panel behind had taken the key.
  ana.key(Key::ArrowDown);
  CHECK(ana.app.ctx().has_focus(ana.screen.find("Edit Profile")->id));
}

TEST_CASE("search: Escape ends one without hits, too, but first closes what lies on its results") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.click("Search Kitchen Table");
  ana.type("nettles");
  ana.key(Key::Enter);
  REQUIRE(ana.shows("No results. Try a different search."));
  SUBCASE("in the field") {
    // Typing again brings the suggestions back over the results. The first Escape closes only
    // these, and the one after the subcases ends the search.
    ana.type("2");
    REQUIRE(ana.shows("Filters"));
    ana.key(Key::Escape);
    ana.screen.advance(1);  // until they have faded out
    CHECK_FALSE(ana.shows("Filters"));
    CHECK(ui::search::shown_search(ana.app));
  }
  SUBCASE("after a click beside it") {
    ana.click("No results. Try a different search.");
  }
  ana.key(Key::Escape);
  CHECK_FALSE(ui::search::shown_search(ana.app));
  // With the search gone, the keyboard belongs to the message box again, for letters and editing
  // keys alike: "So" less one character leaves "S".
  ana.type("So");
  ana.key(Key::Backspace);
  CHECK(app::draft(ana.app, GENERAL).text == "S");
}

TEST_CASE("search: Enter searches for a value that was typed in full, and completes another one") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::F, CTRL);
  // No person is called "be", so Enter completes the value to "from:ben " and sends nothing.
  // "in:general" names a channel in full, so the next Enter searches at once.
  ana.type("from:be");
  ana.key(Key::Enter);
  CHECK_FALSE(ui::search::shown_search(ana.app));
  ana.type("in:general");
  ana.key(Key::Enter);
  REQUIRE(ui::search::shown_search(ana.app));
  CHECK(ui::search::shown_search(ana.app)->query == "from:ben in:general");
}

TEST_CASE("search: Tab passes through the field in both directions") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::F, CTRL);
  const auto field = ana.app.ctx().focused();
  ana.key(Key::Tab, {.shift = true});
  CHECK(ana.app.ctx().focused() != field);
  // The limit of 4 ends the loop even if Tab never gets back to the field, so the check after it
  // fails instead of the test hanging.
  for (int i = 0; i < 4 && ana.app.ctx().focused() != field; ++i) ana.key(Key::Tab);  // past the channel's buttons
  CHECK(ana.app.ctx().focused() == field);
  ana.key(Key::Tab);
  CHECK(ana.app.ctx().focused() != field);

  ana.key(Key::F, CTRL);
  ana.key(Key::Tab);
  CHECK(ana.shows("Dan Okafor"));
  CHECK(ana.shows("from:"));
}

TEST_CASE("search: a refusal is told, and the query stays for another try") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  server.fault("/guilds/100/messages/search", {.status = 403, .code = 50013});
  ana.click("Search Kitchen Table");
  ana.type("unobtainium");
  ana.key(Key::Enter);
  CHECK(ana.shows("Search failed"));

  // 202 is a success status, but here it means that the index isn't ready, so it must not be shown
  // as a search without hits.
  server.fault("/guilds/100/messages/search", {.status = 202});
  ana.key(Key::F, CTRL);
  ana.key(Key::Enter);
  CHECK(ana.shows("Discord is still indexing this server's messages. Try again in a few seconds."));

  // Nothing is typed again: Enter sends the words that stayed in the field, and without a fault
  // they get a real, empty answer.
  ana.key(Key::F, CTRL);
  ana.key(Key::Enter);
  CHECK(ana.shows("No results. Try a different search."));
}

}
