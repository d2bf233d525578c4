/*
 * Draws containers in a Harness without a real window and compares the places they get with ones
 * worked out by hand. Each test gives a drawing function to the harness, which runs it for a
 * number of frames, with pointer, wheel or key input in between. Where a container needs its
 * measured size or the last frame's places, or moves with an animation, the test runs several
 * frames before it checks. Most of the scrolling tests share Scrolled, whose area and rows they
 * change between frames.
 */
#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/testing.h"
#include "toolkit/widgets.h"

namespace toolkit::testing {

TEST_CASE("a frame lies around its contents") {
  Harness harness;
  harness.frame([](Context& ctx) {
    CentralPanel{.frame = Frame{}}.show(ctx, [](Ui& ui) {
      const Frame frame{.inner = Margin::xy(10, 5), .outer = Margin::same(2), .fill = {255, 255, 255, 255}};
      const Response response = frame.show(ui, [](Ui& ui) { ui.allocate({30, 20}); });
      // The response leaves out the outer margin: it begins at 2, and is 10 + 30 + 10 wide and 5 +
      // 20 + 5 high. The cursor goes on below that margin, at 32 + 2 and the spacing.
      CHECK(response.rect == Rect{{2, 2}, {52, 32}});
      CHECK(ui.min_rect().max == Vec2{1280, 800});
      CHECK(ui.cursor().y == 34 + ui.spacing().y);
    });
  });
}

TEST_CASE("an area hangs on its corner whatever its size") {
  Harness harness{{800, 600}};
  Vec2 size{100, 50};
  Rect rect;
  const auto draw = [&](Context& ctx) {
    const Area toast{.id = Id::of("toast"), .anchor = std::pair{RIGHT_BOTTOM, Vec2{-16, -16}}};
    rect = toast.show(ctx, [&](Ui& ui) { ui.allocate(size); }).rect;
  };
  harness.frame(draw);
  // The corner is at (800 - 16, 600 - 16) = (784, 584), and the toast reaches 100 to the left and
  // 50 up from there.
  CHECK(rect == Rect{{684, 534}, {784, 584}});
  size = {200, 100};
  // One frame is enough: Area::show first places it by the old size, finds itself 100 points off,
  // and asks for the pass to be drawn again.
  harness.frame(draw);
  CHECK(rect == Rect{{584, 484}, {784, 584}});
}

TEST_CASE("an area that must stay inside the screen does") {
  Harness harness{{800, 600}};
  Rect rect;
  harness.frame([&](Context& ctx) {
    const Area menu{.id = Id::of("menu"), .pos = Vec2{750, -20}, .constrain = true};
    rect = menu.show(ctx, [](Ui& ui) { ui.allocate({100, 100}); }).rect;
  });
  // 750 is moved left to 800 - 100, and -20 down to the top edge.
  CHECK(rect.min == Vec2{700, 0});
}

TEST_CASE("a window fits into a smaller screen, and has its size again on a larger one") {
  Harness harness{{667, 427}};
  bool is_open = true;
  Rect rect;
  const auto draw = [&](Context& ctx) {
    Window{.id = Id::of("log"), .open = is_open, .size = {820, 480}, .min_size = {560, 280}}.show(ctx, [](Ui&) {});
    rect = ctx.area_rect(Id::of("log")).value();
  };
  harness.frames(2, draw);
  CHECK(rect == Rect{{0, 0}, {667, 427}});
  // The first screen was smaller than the wanted 820 by 480. The shrunk size must not have
  // replaced the wanted one.
  harness.resize({1280, 800});
  harness.frames(2, draw);
  CHECK(rect.size() == Vec2{820, 480});
}

TEST_CASE("panels share the window, and a dragged edge resizes one") {
  Harness harness{{800, 600}};
  Rect left, top, rest;
  const auto draw = [&](Context& ctx) {
    // The order of the calls decides who gets the corner: the list comes first and has the full
    // height, so the notice begins at 200.
    const Panel list{.side = Panel::Left, .id = Id::of("list"), .size = 200, .min = 150, .max = 300, .resizable = true};
    left = list.show(ctx, [](Ui&) {}).rect;
    const Panel notice{.side = Panel::Top, .id = Id::of("notice"), .min = 0, .fit = true, .frame = Frame{}};
    top = notice.show(ctx, [](Ui& ui) { ui.allocate({10, 37}); }).rect;
    rest = CentralPanel{}.show(ctx, [](Ui&) {}).rect;
  };
  harness.frame(draw);
  CHECK(left == Rect{{0, 0}, {200, 600}});
  CHECK(top == Rect{{200, 0}, {800, 37}});
  CHECK(rest == Rect{{200, 37}, {800, 600}});

  // The edge can be taken hold of from 2 points beside it. It then goes to the pointer itself, so
  // the width is 250 and not 248.
  harness.move({202, 300});
  harness.frame(draw);
  harness.press();
  harness.move({250, 300});
  harness.frame(draw);
  CHECK(left.width() == 250);
  // The pointer is far beyond `max`, so the panel stops at 300.
  harness.move({700, 300});
  harness.release();
  harness.frames(2, draw);
  CHECK(left.width() == 300);
}

namespace {

// A list of 100 rows of 20 points in a view 300 high. Nothing lies between the rows, so row n
// begins at 20 * n, and the furthest offset is 2000 - 300 = 1700.
struct Scrolled {
  Harness harness{{400, 300}};
  ScrollArea area{.id = Id::of("list")};
  int rows = 100;
  ScrollOutput output{};
  std::function<void(Ui&, int row, const Response&)> each = [](Ui&, int, const Response&) {};

  void frames(int count) {
    harness.frames(count, [this](Context& ctx) {
      CentralPanel{.frame = Frame{}}.show(ctx, [this](Ui& ui) {
        ui.spacing() = {};
        output = area.show(ui, [this](Ui& ui) {
          for (int row = 0; row < rows; ++row) each(ui, row, ui.allocate({100, 20}));
        });
      });
    });
  }
};

}

TEST_CASE("the wheel moves the inner list until it can go no further, then the outer one") {
  Harness harness{{400, 300}};
  float inner = 0, outer = 0;
  const auto draw = [&](Context& ctx) {
    CentralPanel{.frame = Frame{}}.show(ctx, [&](Ui& ui) {
      ui.spacing() = {};
      const ScrollArea page{.id = Id::of("page")};
      outer = page.show(ui,
                        [&](Ui& ui) {
                          const ScrollArea list{.id = Id::of("list"), .max_size = {1e9f, 100}};
                          inner = list.show(ui, [](Ui& ui) { ui.allocate({100, 150}); }).offset.y;
                          ui.allocate({100, 1000});
                        })
                  .offset.y;
    });
  };
  harness.move({50, 50});
  harness.frames(2, draw);
  // The inner list has 150 points in a view of 100, so it can go 50. The other 30 of this turn are
  // dropped and not passed on. Only the next turn, which begins at the list's end, moves the page.
  harness.wheel({0, -80});
  harness.frames(30, draw);
  CHECK(inner == 50);
  CHECK(outer == doctest::Approx(0));
  harness.wheel({0, -30});
  harness.frames(30, draw);
  CHECK(inner == 50);
  CHECK(outer == doctest::Approx(30));
}

TEST_CASE("a list that was at its end stays there when it grows") {
  Scrolled list;
  list.area.stick_to_end = true;
  list.frames(2);
  CHECK(list.output.offset.y == 100 * 20 - 300);
  list.rows = 110;
  // A single frame, so the view must follow in the same frame in which the rows are added.
  list.frames(1);
  CHECK(list.output.offset.y == 110 * 20 - 300);
}

TEST_CASE("scrolling to a row moves no further than needed, or as asked") {
  Scrolled list;
  list.area.animated = false;
  std::optional<Align> align;
  int wanted = 50;
  list.each = [&](Ui&, int row, const Response& response) {
    if (row == wanted) response.scroll_to_me(align);
  };
  list.frames(3);
  // Row 50 ends at 1020, and the least movement puts that at the lower edge: 1020 - 300 = 720.
  // Centred, its middle at 1010 lies at 150, which gives 860.
  CHECK(list.output.offset.y == 51 * 20 - 300);
  align = Align::Center;
  list.frames(3);
  CHECK(list.output.offset.y == 50 * 20 + 10 - 150);
  // Still centred, this row would need 1990 - 150 = 1840, but the list ends at 1700.
  wanted = 99;
  list.frames(3);
  CHECK(list.output.offset.y == 100 * 20 - 300);
}

TEST_CASE("a view that is put somewhere doesn't go on to where it was scrolling") {
  Scrolled list;
  bool asks = true;
  list.each = [&](Ui&, int row, const Response& response) {
    if (asks && row == 50) response.scroll_to_me();
  };
  list.frames(2);
  // The rows have stopped asking, but the animation towards row 50 is still under way. Setting the
  // offset for one frame must end it, or the 30 frames after that would carry it on.
  asks = false;
  list.area.offset = Vec2{};
  list.frames(1);
  list.area.offset.reset();
  list.frames(30);
  CHECK(list.output.offset.y == 0);
}

TEST_CASE("Tab goes on through a long list, of which only the rows in view are drawn") {
  Harness harness{{200, 100}};
  const auto draw = [](Context& ctx) {
    CentralPanel{}.show(ctx, [](Ui& ui) {
      ui.spacing() = {};
      ScrollArea{.id = Id::of("rows"), .animated = false}.show_rows(ui, 20, 50, [](Ui& ui, size_t first, size_t end) {
        for (size_t i = first; i < end; ++i)
          ui.interact(ui.allocate({100, 20}).rect, Id::of("row", i), Sense::clicks());
      });
    });
  };
  harness.frames(4, draw);
  for (size_t i = 0; i < 50; ++i) {
    harness.key(Key::Tab);
    // The newly focused row has to be scrolled into view, so that the row after it is drawn and
    // can take the next Tab.
    harness.frames(4, draw);
    CHECK(harness.ctx().has_focus(Id::of("row", i)));
  }
}

TEST_CASE("a list is as high as its rows, and draws those in view and one beyond each edge") {
  Harness harness{{400, 300}};
  size_t drawn = 0;
  ScrollOutput output;
  harness.frames(2, [&](Context& ctx) {
    CentralPanel{.frame = Frame{}}.show(ctx, [&](Ui& ui) {
      ui.spacing() = {0, 2};
      const ScrollArea area{.id = Id::of("rows"), .offset = Vec2{0, 2200}};
      output = area.show_rows(ui, 20, 1000, [&](Ui& ui, size_t first, size_t end) {
        drawn = end - first;
        // A row and its gap take 22, so row 100 is at the top at 2200, and row 99 is drawn above
        // it at -22. Rows 100 to 113 are in view, and one beyond each edge makes 16.
        CHECK(first == 99);
        CHECK(ui.allocate({10, 20}).rect.min.y == -22);
      });
      const ScrollArea small{.id = Id::of("small")};
      CHECK(small.show(ui, [](Ui& ui) { ui.allocate({10, 30}); }).viewport.size() == Vec2{400, 30});
    });
  });
  // The gaps lie only between the rows, so the last one has none.
  CHECK(output.content_size.y == 1000 * 22 - 2);
  CHECK(drawn == 16);
}

TEST_CASE("the handle of a scroll bar follows the pointer") {
  Scrolled list;
  list.harness.move({392, 10});
  list.frames(2);
  list.harness.press();
  list.frames(1);
  list.harness.move({392, 150});
  list.frames(2);
  CHECK(list.output.offset.y > 800);
  // The pointer is below the window, and the button comes up before the next frame. The movement
  // must still count, and the offset stops at the end.
  list.harness.move({392, 400});
  list.harness.release();
  list.frames(2);
  CHECK(list.output.offset.y == 1700);
}

}
