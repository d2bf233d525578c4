/*
 * Drives the user settings window with keys, clicks and typing, and checks what the screen then
 * shows or which control has the focus. The cases that need a window build their own test server
 * and signed-in user, so none depends on what another left behind. Two of them go through the
 * table of pages, open one after another and measure or search the controls found there. The last
 * case reads only the tables and needs no window.
 */
#include <set>

#include <doctest/doctest.h>

#include "testing/signed_in.h"
#include "toolkit/widget_details.h"
#include "ui/server_settings/tabs.h"
#include "ui/settings/pages.h"
#include "ui/settings/window.h"

namespace {

using toolkit::Key, toolkit::WidgetNode;

TEST_CASE("user settings: the keys open, search and close; Escape leaves the search field first") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::Comma, {.ctrl = true});
  // REQUIRE ends the case if the window didn't open. The lines below use the result of find
  // without testing it for null.
  REQUIRE(ana.shows("Subscriptions"));

  ana.key(Key::Tab);
  CHECK(ana.screen.ctx().has_focus(ana.screen.find("Search")->id));
  ana.key(Key::Tab);  // a button with the focus doesn't keep the key from the search
  ana.key(Key::F, {.ctrl = true});
  // The capitals show that the search ignores case. The word isn't part of "Message Box", so a
  // match needn't be in the name that shows.
  ana.type("SPELL");
  CHECK(ana.shows("Message Box"));
  CHECK_FALSE(ana.shows("Typing Effects"));
  CHECK_FALSE(ana.shows("Subscriptions"));

  // The first Escape only leaves the search field, so "Appearance" is still found. The second one
  // closes the window.
  ana.key(Key::Escape);
  CHECK(ana.screen.find("Appearance"));
  ana.key(Key::Escape);
  CHECK_FALSE(ana.screen.find("Appearance"));

  ana.click("User Settings");
  CHECK(ana.shows("Subscriptions"));  // the search is forgotten
  ana.key(Key::F, {.ctrl = true});
  ana.type("clearurls");
  CHECK(ana.screen.find("Plindor Plugins"));
  ana.key(Key::Escape);
  ana.key(Key::Comma, {.ctrl = true});
  CHECK_FALSE(ana.screen.find("Plindor Plugins"));
}

TEST_CASE("user settings: what is typed on a page's buttons is the next search") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::Comma, {.ctrl = true});
  ana.type("appear");
  ana.click("Appearance");
  ana.type("spell");
  CHECK(ana.shows("Message Box"));
  // Selecting all makes "password" replace "spell"; without it the search would be for
  // "spellpassword".
  ana.key(Key::A, {.ctrl = true});
  ana.type("password");
  // Typing only narrows the list. The page itself changes with Enter.
  CHECK_FALSE(ana.shows("Multi-Factor Authentication"));
  ana.key(Key::Enter);
  CHECK(ana.shows("Multi-Factor Authentication"));
  ana.key(Key::Tab);
  ana.key(Key::Enter);
  CHECK(ana.shows("NEW USERNAME"));
}

TEST_CASE("user settings: Tab comes to the page that shows, and after a click on the page goes on from there") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto has_focus = [&](const char* name) { return ana.screen.ctx().has_focus(ana.screen.find(name)->id); };
  ana.key(Key::Comma, {.ctrl = true});
  ana.app.later([](app::App& app) { ui::settings::open(app, "EXPERIMENTAL"); });
  // The first Tab goes to the search field, the second to the row of the open page, past the rows
  // between them.
  for (int i = 0; i < 2; ++i) ana.key(Key::Tab);
  CHECK(has_focus("Experimental"));
  ana.click("A warning before Discord might take you for a robot.");
  ana.key(Key::Tab);
  CHECK(has_focus("Spam Warnings"));
}

TEST_CASE("user settings: Enter leads from the search to the page that is called so, before those that only hold it") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  for (const auto& [typed, shown] : {std::pair{"notif", "Unread badge"}, {"sounds", "Incoming ring"}}) {
    ana.key(Key::Comma, {.ctrl = true});
    ana.type(typed);
    ana.key(Key::Enter);
    CHECK(ana.shows(shown));
    // The same key closes the window, so the next round starts with an empty search.
    ana.key(Key::Comma, {.ctrl = true});
  }
}

TEST_CASE("user settings: Down leads from the search to what it finds") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.key(Key::Comma, {.ctrl = true});
  ana.type("language");
  ana.key(Key::ArrowDown);
  CHECK(ana.screen.ctx().has_focus(ana.screen.find("Language & Time")->id));
}

TEST_CASE("user settings: the search finds every switch, list and slider by its caption") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  toolkit::set_listener(ana.screen.ctx(), true);
  ana.screen.resize({1280, 4000});  // so that each page is drawn whole
  constexpr float SIDEBAR = 400;
  for (const auto& entry : ui::settings::pages()) {
    const auto* page = entry.page;
    // The test for null comes first, since an entry of the table may have no page.
    if (!page || page->run || page->key == std::string_view("PLUGINS")) continue;
    ui::settings::open(ana.app, page->key);
    server.settle();
    // The captions are collected before any is searched for, because the typing below changes what
    // the screen holds. Equal ones are tried once.
    std::set<std::string> captions;
    for (const WidgetNode& widget : ana.screen.widgets()) {
      const bool is_setting =
          widget.kind == WidgetNode::Checkbox || widget.kind == WidgetNode::Select || widget.kind == WidgetNode::Slider;
      if (!is_setting || widget.rect.min.x < SIDEBAR) continue;
      // The label of a select box is that of its choice.
      const bool has_caption = widget.details && !widget.details->words.caption.empty();
      captions.insert(has_caption ? widget.details->words.caption : widget.label);
    }
    for (const std::string& caption : captions) {
      ana.key(Key::F, {.ctrl = true});
      ana.key(Key::A, {.ctrl = true});
      ana.type(caption);
      CHECK_MESSAGE(ana.screen.find(page->title), std::string(page->title), " isn't found by ", caption);
    }
    // Empties the field, so that the next page isn't opened under the last caption's search.
    ana.key(Key::A, {.ctrl = true});
    ana.key(Key::Backspace);
  }
}

TEST_CASE("user settings: nothing is cut in the smallest window at a zoom of 200 %") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  ana.screen.resize({470, 3000});
  for (const auto& entry : ui::settings::pages()) {
    if (!entry.page || entry.page->run) continue;
    ui::settings::open(ana.app, entry.page->key);
    server.settle();
    constexpr float LEFT = 180, RIGHT = 454;  // of the page
    for (const WidgetNode& widget : ana.screen.widgets()) {
      // A control counts as the page's if it reaches past LEFT. One from 170 to 300 is looked at
      // and fails, since it starts before 180; one that ends at 175 is left out.
      const bool is_in_page = toolkit::is_control(widget.kind) && widget.rect.max.x > LEFT && widget.rect.min.y > 90;
      if (!is_in_page || widget.layer != ana.screen.find("Log Out")->layer) continue;
      const bool is_whole = widget.rect.min.x >= LEFT && widget.rect.max.x <= RIGHT;
      CHECK_MESSAGE(is_whole, entry.page->key, ": ", widget.label);
    }
  }
}

TEST_CASE("settings: no page stands twice in its table") {
  for (const auto table : {ui::settings::pages(), ui::server_settings::tabs()}) {
    // Each table gets its own set, since a key may stand once in both.
    std::set<std::string_view> keys;
    for (const auto& entry : table)
      if (entry.page) CHECK_MESSAGE(keys.insert(entry.page->key).second, std::string(entry.page->key));
  }
}

}
