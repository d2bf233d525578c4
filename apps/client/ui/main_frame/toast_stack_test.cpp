/*
 * Puts toasts into a client's state, draws the stack and checks what was painted and where. Most
 * tests draw through a helper that drops old toasts first, as the stack itself draws whatever the
 * list holds. The tests with a menu or a list of choices draw the stack themselves, after that
 * other layer, so that it has something to move away from. Age is simulated by moving a toast's
 * start into the past.
 */
#include <doctest/doctest.h>

#include "app/frame.h"
#include "app/toasts.h"
#include "backend/events/session.h"
#include "demo/data/people.h"
#include "testing/client.h"
#include "ui/main_frame/toast_stack.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/menu.h"

namespace {

using toolkit::Id;

constexpr Id NOTICE = Id::of("notice");

void draw(testing::Client& client) {
  // Two frames, because the stack works out its place from the size its area had before. In the
  // first frame there is no such size yet.
  client.screen.frames(2, [&](toolkit::Context& ctx) {
    app::drop_old_toasts(client.app, ctx);
    ui::main_frame::toast_stack::draw(client.app, ctx);
  });
}

}

TEST_CASE("toasts stand in the lower right corner, the newest at the bottom") {
  testing::Client client;
  app::toast(client.app, "Link copied.");
  app::toast_error(client.app, std::string("Couldn't open DM: no answer"));
  draw(client);

  const auto texts = client.screen.texts();
  REQUIRE(texts.size() == 2);
  CHECK(texts[0].text == "Link copied.");
  CHECK(texts[0].rect.max.y < texts[1].rect.min.y);
  // The window is 1280 wide. The stack keeps 16 from the right, the toast's frame has 12 of inner
  // margin, and the text column is 360 wide, so texts start at 892.
  CHECK(texts[0].rect.min.x == 1280 - 16 - 12 - 360);
  CHECK(texts[1].rect.max.y < 800 - 96);
}

TEST_CASE("of many lines that a toast offers to copy, it shows the first") {
  testing::Client client;
  app::toast_with_words(client.app, "Sorry.", "flour\nwater\nsalt\nyeast\nhoney", NOTICE);
  draw(client);
  // The fourth line break is at 22, so the first 22 characters stay and the ellipsis stands for
  // "honey".
  CHECK(client.screen.find("flour\nwater\nsalt\nyeast…"));
}

TEST_CASE("words in a toast name whom they mention") {
  testing::Client client;
  // The mention is turned into a name before the text is shortened, so a cut can't go through the
  // raw form.
  app::toast_with_words(client.app, "Sorry.", fmt::format("<@{}>, more salt?", demo::PEBBLE.value), NOTICE);
  draw(client);
  CHECK(client.screen.find("@Pebble, more salt?"));
}

TEST_CASE("a toast that offers words has those that were said last") {
  testing::Client client;
  app::toast_with_words(client.app, "Sorry.", "flour", NOTICE);
  // It has the same id as the one before, and so takes its place instead of standing below it.
  app::toast_with_words(client.app, "Sorry.", "water", NOTICE);
  draw(client);
  CHECK(client.screen.find("water"));
  CHECK_FALSE(client.screen.find("flour"));
}

TEST_CASE("of many toasts that stay the newest show, and the others once there is room") {
  testing::Client client;
  for (const char* words : {"flour", "water", "salt", "yeast"})
    app::toast_with_words(client.app, words, "bread", Id::of(words));
  draw(client);
  // Four toasts stay and three may show, so the stack skips 4 - 3 = 1 from the front of the list,
  // which is the oldest.
  CHECK_FALSE(client.screen.find("flour"));
  CHECK(client.screen.find("water"));
  // With three left none has to wait, and "flour" appears though nothing new was added.
  app::close_toast(client.app, Id::of("yeast"));
  draw(client);
  CHECK(client.screen.find("flour"));
}

TEST_CASE("a toast hides no open menu") {
  testing::Client client;
  app::toast(client.app, "Banned mallory");
  const auto draw_with_menu = [&](toolkit::Context& ctx) {
    const std::vector<ui::menu::Item<int>> items(12, {.label = "Kick trudy"});
    ui::menu::show(ctx, {.id = "member_menu", .at = {1100, 700}}, items);
    ui::main_frame::toast_stack::draw(client.app, ctx);
  };
  // The menu reaches into the corner where the toast would stand. The stack needs its size from an
  // earlier frame to know that they overlap and how far to move.
  client.screen.frames(3, draw_with_menu);
  REQUIRE(client.screen.find("Banned mallory"));
  REQUIRE(client.screen.find("Kick trudy"));
  CHECK(client.screen.find("Banned mallory")->rect.max.x < client.screen.find("Kick trudy")->rect.min.x);
}

TEST_CASE("a toast hides no open list of choices") {
  testing::Client client;
  app::toast(client.app, "Banned mallory");
  constexpr ui::Choice<int> HOURS[]{{1, "An hour"}, {2, "Two hours"}, {3, "Three hours"}};
  int hours = 1;
  const auto draw_with_list = [&](toolkit::Context& ctx) {
    toolkit::CentralPanel{}.show(ctx, [&](toolkit::Ui& ui) {
      // The two spaces push the box to the lower right, so that its list opens over the place of
      // the toast, which without it would end 16 before the window's right edge.
      ui.space(560);
      ui.row([&](toolkit::Ui& ui) {
        ui.space(700);
        ui::select_box(ui, toolkit::Id::of("hours"), hours, HOURS, {.width = 500});
      });
    });
    ui::main_frame::toast_stack::draw(client.app, ctx);
  };
  // The box shows the current choice, "An hour", so a click on that text opens the list.
  client.screen.click("An hour", draw_with_list);
  client.screen.frames(3, draw_with_list);
  REQUIRE(client.screen.find("Three hours"));
  CHECK(client.screen.find("Banned mallory")->rect.max.x < client.screen.find("Three hours")->rect.min.x);
}

TEST_CASE("a toast goes when its time is over") {
  using namespace std::chrono_literals;
  testing::Client client;
  app::toast(client.app, "Link copied.");
  app::toast(client.app, "Created.");
  // Moves the start back instead of waiting. The helper drops the toast before it draws.
  client.app.state<app::Toasts>().list[0].since -= 6s;
  draw(client);
  CHECK(!client.screen.painted("Link copied."));
  CHECK(client.screen.painted("Created."));
}

TEST_CASE("a toast is said once, also when an older one goes") {
  using namespace std::chrono_literals;
  testing::Client client;
  app::toast(client.app, "Link copied.");
  app::toast(client.app, "Created.");
  // Gives the id of the notice with this text, or an empty id if there is none.
  const auto drawn_as = [&](std::string_view text) {
    draw(client);
    const auto nodes = client.screen.widgets();
    const auto notice = std::ranges::find_if(
        nodes, [&](const auto& node) { return node.kind == toolkit::WidgetNode::Notice && node.label == text; });
    return notice == nodes.end() ? Id{} : notice->id;
  };
  const Id before = drawn_as("Created.");
  client.app.state<app::Toasts>().list[0].since -= 6s;
  // Without this, two empty ids would be equal and the last check would pass with no notice at
  // all.
  CHECK(before.value);
  // The id comes from what the toast is about or from its start, not from its place in the list,
  // which has just changed.
  CHECK(drawn_as("Created.") == before);
}

TEST_CASE("a login that isn't kept is told until it is or the user closes that, with the package that would keep it") {
  using namespace std::chrono_literals;
  testing::Client client;
  const backend::events::LoginKept refusal{std::unexpected(secret_store::Refusal{{}, "gnome-keyring"})};
  // The same refusal arrives twice and must still make one toast; the count of texts below shows
  // it.
  for (int i = 0; i < 2; ++i) client.receive(refusal);
  app::toast(client.app, "Link copied.");
  // An hour is enough to remove "Link copied.", while the toast about the login has to outlast it.
  for (app::Toast& toast : client.app.state<app::Toasts>().list) toast.since -= 1h;
  app::toast(client.app, "Created.");
  draw(client);

  const auto texts = client.screen.texts();
  REQUIRE(texts.size() == 3);  // including the cross
  CHECK(texts.front().text.contains("gnome-keyring"));
  CHECK(texts.back().text == "Created.");
  // Toasts that stay are drawn first, at the bottom. Their height then lifts the stack of those
  // that disappear by themselves.
  CHECK(texts.back().rect.max.y < texts.front().rect.min.y);

  // doctest runs the whole test case again for each subcase, so both start with a new client and
  // the toast still open.
  SUBCASE("closed") {
    client.screen.click("Close", [&](toolkit::Context& ctx) { ui::main_frame::toast_stack::draw(client.app, ctx); });
  }
  SUBCASE("kept once the keyring is open") {
    client.receive(backend::events::LoginKept{});
  }
  draw(client);
  CHECK(!client.screen.painted("gnome-keyring"));
  CHECK(client.screen.painted("Created."));
}
