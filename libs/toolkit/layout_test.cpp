/*
 * Places items of fixed size in rows, wrapping rows and scopes, and compares their rectangles with
 * positions worked out by hand. The drawing goes through one helper that runs several frames in a
 * column at a known place. Rectangles captured by reference hold the values of the last frame when
 * they are checked afterwards, while checks inside a body run in each frame.
 */
#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/testing.h"
#include "toolkit/widgets.h"

namespace toolkit::testing {

namespace {

// The second pair is the far corner, not a size: x runs from 100 to 400.
constexpr Rect ROOM{{100, 100}, {400, 500}};

// Draws `body` in a column that begins at (100, 100) and is 300 wide, with gaps of 10 and 4.
void lay_out(Harness& harness, Body body, int frames = 2) {
  harness.frames(frames, [&](Context& ctx) {
    CentralPanel{.frame = Frame{}}.show(ctx, [&](Ui& ui) {
      ui.spacing() = {10, 4};
      ui.child({.rect = ROOM, .layout = Layout::column()}, body);
    });
  });
}

}

TEST_CASE("items in a row lie on its middle line, whose height follows the tallest") {
  Harness harness;
  Rect first, tall, last, below;
  lay_out(harness, [&](Ui& ui) {
    // With gaps of 10 the items begin at 100, 130 and 160, and the row ends at 180. The tallest is
    // 40 high, which puts the middle line at 120 and the top of a 10 high item at 115. The next
    // item of the column follows at 140 + 4.
    const Response row = ui.row([&](Ui& ui) {
      first = ui.allocate({20, 10}).rect;
      tall = ui.allocate({20, 40}).rect;
      last = ui.allocate({20, 10}).rect;
    });
    below = ui.allocate({5, 5}).rect;
    CHECK(row.rect == Rect{{100, 100}, {180, 140}});
  });
  CHECK(first == Rect::from_size({100, 115}, {20, 10}));
  CHECK(tall == Rect::from_size({130, 100}, {20, 40}));
  CHECK(last == Rect::from_size({160, 115}, {20, 10}));
  CHECK(below.min == Vec2{100, 144});
}

TEST_CASE("a row within a row gets lower again when its tallest item has gone") {
  Harness harness;
  bool has_button = true;
  Rect small, below;
  const auto draw = [&](Ui& ui) {
    ui.row([&](Ui& ui) {
      ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
        small = ui.allocate({20, 30}).rect;
        if (has_button) ui.allocate({60, 50});
      });
    });
    below = ui.allocate({5, 5}).rect;
  };
  // Several frames pass before each check, so it is about the height at which the rows settle.
  // With the button that is 50: the centre is at 125 and the next item at 154. Without it 30 is
  // left, which gives 115 and 134.
  lay_out(harness, draw, 4);
  CHECK(small.center().y == 125);
  CHECK(below.min.y == 154);
  has_button = false;
  lay_out(harness, draw, 8);
  CHECK(small.center().y == 115);
  CHECK(below.min.y == 134);
}

TEST_CASE("what a row from the right leaves over is its middle part") {
  Harness harness;
  lay_out(harness, [&](Ui& ui) {
    ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
      CHECK(ui.allocate({50, 20}).rect.max.x == 400);
      // Added to the usual gap: the first item begins at 350, and 350 - 10 - 5 = 335. The second
      // begins at 285, and after another gap 275 - 100 = 175 is left.
      ui.space(5);
      CHECK(ui.allocate({50, 20}).rect.max.x == 335);
      CHECK(ui.available_width() == 175);
    });
  });
}

TEST_CASE("a wrapping row starts a new line for what doesn't fit") {
  Harness harness;
  Rect wide, next, frame;
  lay_out(harness, [&](Ui& ui) {
    ui.wrapping_row([&](Ui& ui) {
      CHECK(ui.allocate({350, 10}).rect.min == Vec2{100, 100});  // never on an empty line
      // Begins a line at 100 + 10 + 4 = 114 and makes it 30 high, with its middle at 129. The next
      // item runs from 310 to exactly 400, which still fits, and its top is at 129 - 5 = 124. The
      // frame would begin at 410, so it goes to 114 + 30 + 4 = 148.
      wide = ui.allocate({200, 30}).rect;
      next = ui.allocate({90, 10}).rect;
      frame = Frame{.inner = Margin::same(5)}.show(ui, [](Ui& ui) { ui.allocate({50, 10}); }).rect;
    });
  });
  CHECK(wide.min == Vec2{100, 114});
  CHECK(next == Rect::from_size({310, 124}, {90, 10}));
  CHECK(frame.min == Vec2{100, 148});
}

TEST_CASE("text flows on in a wrapping row") {
  Harness harness;
  Label::Output first, second;
  Rect after;
  lay_out(harness, [&](Ui& ui) {
    ui.wrapping_row([&](Ui& ui) {
      // Without gaps the second text begins right where the first one ends.
      ui.spacing() = {};
      first = Label{.text = "Some words at the start, "}.place(ui);
      second = Label{.text = "then some more that certainly need another line to end on."}.place(ui);
      after = ui.allocate({10, 4}).rect;
    });
  });
  REQUIRE(second.galley->rows.size() == 2);
  // The galley of the second text starts at the left edge of the column, not behind the first
  // text. Its first row is indented instead, so that its second row can begin at 0.
  CHECK(second.pos.x == 100);
  CHECK(second.galley->rows[0].rect.min.x == doctest::Approx(first.response.rect.max.x - 100).epsilon(0.01));
  CHECK(second.galley->rows[1].rect.min.x == 0);
  CHECK(after.min.x == doctest::Approx(100 + second.galley->rows[1].rect.max.x));
  CHECK(after.center().y > second.pos.y + second.galley->rows[1].rect.min.y);
}

TEST_CASE("a scope goes on in the middle of the row and gives its style back") {
  Harness harness;
  lay_out(harness, [&](Ui& ui) {
    ui.row([&](Ui& ui) {
      ui.allocate({20, 20});
      ui.scope([&](Ui& ui) {
        ui.spacing().x = 0;
        CHECK(ui.allocate({20, 20}).rect.min.x == 130);
        CHECK(ui.allocate({20, 20}).rect.min.x == 150);
      });
      CHECK(ui.spacing().x == 10);
      // The scope's last item ends at 170 and was placed with a gap of 0. The gap of 10 is back
      // only for what follows this item.
      CHECK(ui.allocate({20, 20}).rect.min.x == 170);
    });
  });
}

TEST_CASE("what is disabled is pale and answers nothing") {
  Harness harness;
  bool clicked = false;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      ui.enabled_if(false, [&](Ui& ui) {
        CHECK(ui.painter().opacity() == 0.5f);
        // Collected over all frames, so a click counts in whichever of them it arrives.
        clicked |= ui.button("Delete").clicked();
      });
    });
  };
  harness.click("Delete", draw);
  CHECK_FALSE(clicked);
}

}
