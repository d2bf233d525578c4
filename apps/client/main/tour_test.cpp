// Each sight of testing/sights.cpp: a user can get there, it is inside the window, its texts can be read, it stops
// asking for frames when it is left open, and Escape closes it. The same holds for its select lists and submenus.
// PICTURES=folder saves a picture of each (testing/look.h), and SIGHT="Pin Message" visits only the sights whose way or
// sign contains these words.
#include <chrono>
#include <cstdlib>
#include <map>
#include <ranges>
#include <set>
#include <source_location>

#include <doctest/doctest.h>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "app/desktop/window.h"
#include "main/tray_menu.h"
#include "testing/cage.h"
#include "testing/demo_account.h"
#include "testing/every_list.h"
#include "testing/heard.h"
#include "testing/look.h"
#include "testing/nameless.h"
#include "testing/seated.h"
#include "testing/sights.h"
#include "testing/walk.h"
#include "testing/web_views.h"
#include "toolkit/movement.h"
#include "ui/composer/uploads.h"
#include "ui/settings/updates.h"

namespace {

using testing::Sight, testing::SignedIn, testing::with_cast, toolkit::Id;

// The layers that show something whose name begins like this.
std::set<Id> layers_with(SignedIn& client, const Sight& sight, std::string_view name = "…") {
  // A button's tooltip often repeats the title of what it opens.
  const bool counts_tooltips = sight.way_out == testing::HOVERS;
  std::set<Id> layers;
  for (const auto& text : client.screen.texts())
    if ((counts_tooltips || text.layer.order != toolkit::Order::Tooltip) && testing::is_called(text.text, name))
      layers.insert(text.layer.id);
  for (const auto& control : client.screen.widgets())
    if (testing::is_called(control.label, name)) layers.insert(control.layer);
  return layers;
}

std::string name_of(const std::source_location& line) {
  return fmt::format("{}:{}", line.file_name(), line.line());
}

// The code that asks for more than three frames a second, although nobody has touched the window for minutes.
std::string restless(SignedIn& client) {
  constexpr double STEP = 0.3;
  constexpr auto LONGER_THAN_A_STEP = std::chrono::milliseconds(350);
  client.screen.advance(400);
  client.settle();
  const toolkit::Context& ctx = client.screen.ctx();
  const auto asks_again = [&](std::string_view line) {
    return std::ranges::any_of(ctx.redraw_causes(), [&](const auto& cause) { return line == name_of(cause); });
  };
  client.screen.advance(STEP);
  client.frame();
  std::set<std::string> busy;
  for (const std::source_location& cause : ctx.redraw_causes()) busy.insert(name_of(cause));
  // Code that goes by the real clock, which hardly moves here, may seem to ask for more until its second is over.
  const auto end = std::chrono::steady_clock::now() + LONGER_THAN_A_STEP;
  while (!busy.empty() && std::chrono::steady_clock::now() < end) {
    client.screen.advance(STEP);
    client.frame();
    std::erase_if(busy, [&](const std::string& line) { return !asks_again(line); });
  }
  if (toolkit::next_movement(ctx)) busy.insert("a movement goes on");
  return fmt::format("{}", fmt::join(busy, ", "));
}

// The requests that were sent again and again after the first `before` ones.
std::string repeated(const testing::Server& server, size_t before) {
  constexpr size_t MOST = 2;  // some answers are renewed after minutes
  std::map<std::string, size_t> times;
  for (const auto& seen : server.seen("/") | std::views::drop(before)) ++times[seen.method + " " + seen.path];
  std::erase_if(times, [](const auto& asked) { return asked.second <= MOST; });
  return fmt::format("{}", fmt::join(times | std::views::keys, ", "));
}

void visit(const Sight& sight, std::string_view account, const testing::Look& look) {
  const bool is_demo = account == testing::DEMO;
  testing::Server server;
  furnish_for_sights(server);
  SignedIn client{server, account};
  listen(client);
  const testing::WebViews pages{client.app};
  put_on(client, look);
  const std::string sign = with_cast(sight.sign, is_demo);
  const bool stays = sight.way_out == testing::STAYS;
  std::set<Id> before = layers_with(client, sight);
  if (sight.scene.arrange) sight.scene.arrange(server, client);
  server.settle();
  const std::string way = with_cast(sight.way, is_demo);
  for (const auto step : std::views::split(way, testing::THEN)) {
    before = stays ? layers_with(client, sight, sign) : layers_with(client, sight);
    testing::walk(client, std::string_view(step));
  }

  std::set<Id> opened = layers_with(client, sight, sign);
  std::erase_if(opened, [&](Id layer) { return before.contains(layer); });
  if (opened.empty()) throw std::runtime_error("nothing with its sign has opened");
  const Id layer = *opened.begin();
  toolkit::Context& ctx = client.screen.ctx();
  if (const auto area = ctx.area_rect(layer))
    CHECK_MESSAGE(ctx.screen_rect().contains(*area), "the window cuts it off");
  const std::string nameless = testing::nameless_controls(client);
  CHECK_MESSAGE(nameless.empty(), nameless);
  const std::string alike = testing::alike_controls(client);
  CHECK_MESSAGE(alike.empty(), alike);
  const std::string unreadable = look_at(client, look, "tour-" + std::string(account));
  CHECK_MESSAGE(unreadable.empty(), unreadable);
  open_every_list(client, layer);
  const size_t before_rest = server.seen("/").size();
  const std::string busy = restless(client);
  CHECK_MESSAGE(busy.empty(), busy);
  const std::string asked = repeated(server, before_rest);
  CHECK_MESSAGE(asked.empty(), asked);
  if (!stays) {
    testing::walk(client, sight.way_out);
    CHECK_MESSAGE(!layers_with(client, sight).contains(layer), "it stays open");
  }
  CHECK_FALSE(testing::has_met_double_ids(ctx));
}

bool is_wanted(const Sight& sight) {
  const char* words = std::getenv("SIGHT");
  return !words || sight.way.contains(words) || sight.sign.contains(words);
}

void take_the_tour(std::string_view account) {
  const testing::Cage cage;
  size_t visited = 0;
  for (const testing::Look& look : testing::looks())
    for (const Sight& sight : testing::sights()) {
      if ((account == testing::DEMO && sight.scene.not_in_demo) || !is_wanted(sight)) continue;
      INFO(std::string(sight.way), ", ", look.size.x, " wide");
      CHECK_NOTHROW(visit(sight, account, look));
      ++visited;
    }
  WARN_MESSAGE(visited > 0, "no line of the tour holds the words of SIGHT");
}

}

TEST_CASE("the tour: every popout, menu and dialog opens and closes in the demo") {
  take_the_tour(testing::DEMO);
}

TEST_CASE("the tour: every popout, menu and dialog opens and closes against the test server") {
  take_the_tour("ana");
}

// No updater runs in a test, so there is no "Update Ready!" to click.
TEST_CASE("the tour: an update asks before it ends a call") {
  const auto update_in_a_call = [](testing::Server& server, SignedIn& ana) {
    seat(server, ana, discord::testing::LOUNGE);
    ana.app.later(ui::settings::restart_into_update);
  };
  visit({.sign = "Briefly leave voice?", .scene = {.arrange = update_in_a_call}}, "ana", {"light", {940, 560}, "de"});
}

TEST_CASE("the tour: the program asks before it gives up attached files") {
  const auto attach_and_quit = [](testing::Server&, SignedIn& ana) {
    ui::composer::attach(ana.app, discord::testing::GENERAL, {{"soup.txt", std::make_shared<std::string>("leek")}});
    ana.app.later(app::quit);
  };
  visit({.sign = "Quit anyway?", .scene = {.arrange = attach_and_quit}}, "ana", {"light", {940, 560}, "de"});
}

// The tray's menu is drawn by the desktop.
TEST_CASE("the tour: the tray asks before it resets everything") {
  const auto choose_reset = [](testing::Server&, SignedIn& client) {
    for (const app::TrayItem& item : client::tray_menu())
      if (item.label && item.label == std::string_view("Reset TalVerno")) item.run(client.app);
  };
  for (const std::string_view account : {std::string_view("ana"), std::string_view(testing::DEMO)})
    visit({.sign = "Reset TalVerno", .scene = {.arrange = choose_reset}}, account, {"light", {940, 560}, "de"});
}
