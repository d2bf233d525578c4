#include <doctest/doctest.h>

#include "testing/client.h"
#include "toolkit/covering.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/menu.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/text_fields.h"

namespace ui {

namespace {

constexpr Choice<int> COLOURS[] = {{1, "Red"}, {2, "Green"}};

// A popout, and a dialog that it opened.
struct Screen {
  testing::Client client;
  bool popout_open = true, dialog_open = false;
  int colour = 1;
  modal::Answer answer = modal::Open;

  void draw(Context& ctx) {
    if (popout_open)
      popout_open =
          popout::show(ctx, {.id = "list", .at = {20, 20}, .width = 200}, [](Ui& ui) { ui.allocate({200, 100}); });
    if (!dialog_open) return;
    answer = modal::show(ctx, {.id = "dialog", .title = "Paint", .confirm = "Apply", .width = 300},
                         [this](Ui& ui) { select_box(ui, Id::of("colour"), colour, COLOURS); });
    dialog_open = answer == modal::Open;
  }
  void frames(int count) {
    client.screen.frames(count, [this](Context& ctx) { draw(ctx); });
  }
  void click(std::string_view label) {
    client.screen.click(label, [this](Context& ctx) { draw(ctx); });
  }
  void click(Vec2 at) {
    client.screen.move(at);
    frames(1);
    client.screen.press();
    frames(1);
    client.screen.release();
    frames(2);
  }
  void escape() {
    client.screen.key(Key::Escape);
    frames(2);
  }
};

}

TEST_CASE("Escape closes one thing at a time, the front one first") {
  Screen screen;
  screen.frames(3);
  screen.dialog_open = true;
  screen.frames(3);
  CHECK(open_layers::is_front(screen.client.screen.ctx(), Id::of("dialog")));
  screen.click("Red");
  CHECK(screen.client.screen.ctx().any_popup_open());

  screen.escape();
  CHECK_FALSE(screen.client.screen.ctx().any_popup_open());
  CHECK(screen.dialog_open);
  screen.escape();
  CHECK_FALSE(screen.dialog_open);
  CHECK(screen.answer == modal::Dismissed);
  CHECK(screen.popout_open);
  screen.escape();
  CHECK_FALSE(screen.popout_open);
  screen.frames(2);
  CHECK_FALSE(open_layers::any(screen.client.screen.ctx()));
}

TEST_CASE("a press that closes a list closes nothing behind it") {
  Screen screen;
  screen.dialog_open = true;
  screen.frames(3);
  screen.click("Red");
  screen.click(Vec2{1260, 780});
  CHECK_FALSE(screen.client.screen.ctx().any_popup_open());
  CHECK(screen.dialog_open);
  screen.click(Vec2{1260, 780});
  CHECK_FALSE(screen.dialog_open);
  CHECK(screen.popout_open);
  screen.click(Vec2{100, 60});
  CHECK(screen.popout_open);
  screen.click(Vec2{1260, 780});
  CHECK_FALSE(screen.popout_open);
}

// As a notification does: no event asks for the next frame.
TEST_CASE("who goes on to the panels from outside of the window finds nothing in front of them but words") {
  for (const bool has_words : {false, true}) {
    CAPTURE(has_words);
    testing::Client client;
    Context& ctx = client.screen.ctx();
    bool viewer = true, card = true, dialog = true;
    std::string words;
    const auto draw = [&](Context& ctx) {
      const auto room = [](Ui& ui) { ui.allocate({200, 100}); };
      const auto field = [&](Ui& ui) {
        text_field(ui, {.text = words, .id = Id::of("words"), .label = only_heard("Words")});
      };
      if (viewer) viewer = popout::show(ctx, {.id = "viewer", .dim = 230}, room);
      if (card) card = popout::show(ctx, {.id = "card", .at = {20, 20}}, room);
      if (dialog) dialog = modal::show(ctx, {.id = "dialog", .confirm = "Save"}, field) == modal::Open;
    };
    client.screen.frames(4, draw);
    ctx.request_focus(Id::of("words"));
    client.screen.frames(4, draw);
    if (has_words) client.screen.type("soup");
    client.screen.frames(4, draw);
    toolkit::want_panels(ctx, ctx.frame_nr());
    toolkit::click_beside(ctx);
    while (client.screen.frame(draw).redraw_after == 0) {
    }
    CHECK_FALSE(viewer);
    CHECK_FALSE(card);
    CHECK(dialog == has_words);
  }
}

TEST_CASE("a click that opens another popout closes the one before it, also within one frame") {
  testing::Client client;
  auto& screen = client.screen;
  bool first = false, second = false;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) { second |= ui.button("Open").clicked(); });
    if (second) second = popout::show(ctx, {.id = "second", .at = {300, 300}}, [](Ui& ui) { ui.allocate({90, 90}); });
    if (first) first = popout::show(ctx, {.id = "first", .at = {600, 300}}, [](Ui& ui) { ui.allocate({90, 90}); });
  };
  screen.frame(draw);
  first = true;
  screen.frames(3, draw);
  screen.move(screen.find("Open")->rect.center());
  screen.press();
  screen.release();
  screen.frames(3, draw);
  CHECK(second);
  CHECK_FALSE(first);
}

TEST_CASE("a dialog answers with its button") {
  Screen screen;
  screen.popout_open = false;
  screen.dialog_open = true;
  screen.frames(3);
  screen.click("Apply");
  CHECK(screen.answer == modal::Confirmed);
}

TEST_CASE("a popout stands beside its opener, on the side with room, inside the window") {
  struct Case {
    popout::Side side;
    Rect opener;
    Vec2 at;
  };
  constexpr Case CASES[] = {
      {popout::Side::Below, {{100, 100}, {140, 120}}, {100, 128}},
      {popout::Side::Below, {{100, 760}, {140, 780}}, {100, 652}},
      {popout::Side::Right, {{1180, 100}, {1220, 120}}, {972, 100}},
      {popout::Side::Below, {{1260, 100}, {1280, 120}}, {1072, 128}},
  };
  for (const Case& each : CASES) {
    testing::Client client;
    client.screen.frames(2, [&](Context& ctx) {
      const popout::Popout popout{.id = "card", .side = each.side, .opener = each.opener, .frame = Frame{}};
      popout::show(ctx, popout, [](Ui& ui) { ui.allocate({200, 100}); });
    });
    CHECK(client.screen.ctx().area_rect(Id::of("card")) == Rect::from_size(each.at, {200, 100}));
  }
}

TEST_CASE("who goes to an open submenu across other rows gets there, and who stays on one opens that") {
  testing::Client client;
  auto& screen = client.screen;
  const std::vector<menu::Item<int>> items{{.label = "Mute", .children = {{.label = "For an hour", .action = 1}}},
                                           {.label = "Level", .children = {{.label = "All", .action = 2}}}};
  menu::Outcome<int> outcome;
  const auto draw = [&](Context& ctx) {
    if (outcome.open) outcome = menu::show(ctx, {.id = "menu", .at = {10, 10}}, items);
  };
  screen.frames(3, draw);
  const Rect mute = screen.find("Mute")->rect, level = screen.find("Level")->rect;
  screen.move(mute.center());
  screen.frames(4, draw);
  for (const Vec2 unsteady : {Vec2{mute.center().x, mute.max.y - 1}, Vec2{mute.center().x - 2, level.min.y + 6}}) {
    screen.move(unsteady);
    screen.frames(2, draw);
  }
  screen.move({level.max.x - 10, level.min.y + 5});
  screen.frames(4, draw);
  SUBCASE("on") {
    screen.click("For an hour", draw);
    CHECK(outcome.chosen == 1);
  }
  SUBCASE("stays") {
    screen.frames(20, draw);
    CHECK_FALSE(screen.find("For an hour"));
    screen.click("All", draw);
    CHECK(outcome.chosen == 2);
  }
}

TEST_CASE("where a window has no room beside a menu, a submenu covers the other rows, and not its own") {
  const menu::Item<int> mute{.label = "Mute", .children = {{.label = "For an hour", .action = 1}}};
  const menu::Item<int> copy{.label = "Copy", .action = 2};
  for (const auto& items : {std::vector{mute, copy, copy, copy}, std::vector{copy, copy, copy, mute}}) {
    testing::Client client;
    auto& screen = client.screen;
    screen.resize({260, 160});
    menu::Outcome<int> outcome;
    const auto draw = [&](Context& ctx) {
      if (outcome.open) outcome = menu::show(ctx, {.id = "menu", .at = {60, 10}}, items);
    };
    screen.frames(3, draw);
    const Rect row = screen.find("Mute")->rect;
    screen.move(row.center());
    screen.frames(4, draw);
    REQUIRE(screen.find("For an hour"));
    const Rect submenu = *screen.ctx().area_rect(screen.find("For an hour")->layer);
    CHECK_FALSE(submenu.intersect(row).positive());
    CHECK(submenu.intersect(screen.ctx().screen_rect()) == submenu);
    screen.click("For an hour", draw);
    CHECK(outcome.chosen == 1);
  }
}

TEST_CASE("a menu opens its submenus under the pointer and answers with one action") {
  testing::Client client;
  auto& screen = client.screen;
  const std::vector<menu::Item<int>> items{{.label = "Copy", .action = 1},
                                           {},
                                           {.label = "Mute", .children = {{.label = "For an hour", .action = 2}}},
                                           {.label = "Pin", .action = 3}};
  menu::Outcome<int> outcome;
  const auto draw = [&](Context& ctx) {
    if (outcome.open) outcome = menu::show(ctx, {.id = "menu", .at = {10, 10}}, items);
  };
  screen.frames(3, draw);
  CHECK(screen.ctx().area_rect(Id::of("menu"))->width() == 126);
  for (const std::string_view row : {"Mute", "Pin", "Mute"}) {
    screen.move(screen.find(row)->rect.center());
    screen.frames(20, draw);
    CHECK((screen.find("For an hour") != nullptr) == (row == "Mute"));
  }
  screen.click("For an hour", draw);
  CHECK_FALSE(outcome.open);
  CHECK(outcome.chosen == 2);

  using Items = std::vector<menu::Item<int>>;
  CHECK(menu::grouped(std::vector<Items>{{}, {{.label = "a"}}, {}, {{.label = "b"}}}).size() == 3);
}

}
