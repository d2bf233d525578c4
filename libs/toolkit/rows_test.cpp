#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/rows.h"
#include "toolkit/testing.h"

namespace toolkit::testing {

namespace {

constexpr Id BEFORE = Id::of("before"), AFTER = Id::of("after"), LIST = Id::of("list");
constexpr float HEIGHT = 20, VIEW = 100;

Id row_id(int number) {
  return Id::of("row", number);
}
Id button_in(int number) {
  return Id::of("button", number);
}

// A button, a long list of which five rows are in sight, and another button. Each row has a button that shows only
// while the keyboard is in it.
struct Window {
  Window() { frames(); }

  void draw(Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      const float width = 200;
      ui.allocate_rect(Rect::from_size({0, 0}, {width, HEIGHT}));
      ui.interact(Rect::from_size({0, 0}, {width, HEIGHT}), BEFORE, Sense::clicks());
      ui.child({.rect = Rect::from_size({0, HEIGHT}, {width, VIEW})}, [&](Ui& ui) {
        ScrollArea{.id = Id::of("scrolling"), .shrink_y = false, .animated = false}.show(ui, [&](Ui& ui) {
          ui.spacing() = {};
          Rows rows(ui, {.id = LIST, .name = "Numbers", .current = row_id(current), .is_history = is_history});
          drawn.clear();
          for (int i = 0; i < count; ++i) {
            const Rect place = ui.allocate({width, HEIGHT}).rect;
            if (i == gone || rows.leaves_out(row_id(i), place)) continue;
            drawn.push_back(i);
            ui.interact(place, row_id(i), Sense::clicks()).describe(WidgetNode::Button, std::to_string(i));
            if (holds_focus(ctx, row_id(i))) ui.interact(place.grown(-4), button_in(i), Sense::clicks());
          }
        });
      });
      ui.interact(Rect::from_size({0, 2 * HEIGHT + VIEW}, {width, HEIGHT}), AFTER, Sense::clicks());
    });
  }
  void frames() {
    harness.frames(4, [this](Context& ctx) { draw(ctx); });
  }
  void key(Key key, bool shift = false) {
    harness.key(key, {.shift = shift});
    frames();
  }
  bool has_focus(Id id) { return harness.ctx().has_focus(id); }
  bool shows(int row) { return std::ranges::count(drawn, row) > 0; }

  Harness harness{{200, 2 * VIEW}};
  int count = 100, current = -1, gone = -1;
  bool is_history = false;
  std::vector<int> drawn;
};

}

TEST_CASE("a list is one stop of Tab, with the buttons of its row behind it") {
  Window window;
  for (const Id expected : {BEFORE, row_id(0), button_in(0), AFTER, BEFORE, row_id(0)}) {
    window.key(Key::Tab);
    CHECK(window.has_focus(expected));
  }
  window.key(Key::ArrowDown);
  for (const Id expected : {BEFORE, AFTER, row_id(1), BEFORE}) {
    window.key(Key::Tab, true);
    CHECK(window.has_focus(expected));
  }
}

TEST_CASE("the arrows, Home, End and the page keys go through a list, also beyond what is in sight") {
  Window window;
  window.harness.ctx().request_focus(row_id(0));
  window.frames();
  const std::pair<Key, int> steps[]{{Key::ArrowUp, 0},    {Key::ArrowDown, 1},  {Key::PageDown, 5}, {Key::PageDown, 9},
                                    {Key::End, 99},       {Key::ArrowDown, 99}, {Key::ArrowUp, 98}, {Key::PageUp, 94},
                                    {Key::ArrowDown, 95}, {Key::Home, 0}};
  for (const auto& [key, row] : steps) {
    window.key(key);
    INFO(row);
    CHECK(window.has_focus(row_id(row)));
    CHECK(window.shows(row));
    CHECK(window.drawn.size() <= 7);
  }
  window.key(Key::Tab);
  window.key(Key::ArrowDown);  // from the row's button
  CHECK(window.has_focus(row_id(1)));
}

TEST_CASE("Tab comes to the row that is open, else to the one it was on, and in a history to the last in sight") {
  Window window;
  window.current = 40;
  window.frames();
  window.key(Key::Tab);
  window.key(Key::Tab);
  CHECK(window.has_focus(row_id(40)));
  window.key(Key::ArrowDown);
  window.key(Key::Tab, true);
  window.key(Key::Tab);
  CHECK(window.has_focus(row_id(40)));
  window.key(Key::ArrowDown);
  window.key(Key::Tab, true);
  window.current = -1;
  window.frames();
  window.key(Key::Tab);
  CHECK(window.has_focus(row_id(41)));

  Window history;
  history.is_history = true;
  history.key(Key::Tab);
  history.key(Key::Tab);
  CHECK(history.has_focus(row_id(4)));
}

TEST_CASE("what is opened from elsewhere comes into sight, and stays where its user then scrolls") {
  Window window;
  window.current = 40;
  window.frames();
  CHECK(window.shows(40));
  window.harness.move({150, 3.5f * HEIGHT});
  window.harness.wheel({0, 1000});
  window.frames();
  CHECK(window.shows(0));
}

TEST_CASE("after a press on a row, Tab comes to that") {
  Window window;
  window.harness.move({150, 3.5f * HEIGHT});
  window.harness.press();
  window.harness.release();
  window.frames();
  window.key(Key::Tab);
  CHECK(window.has_focus(row_id(2)));
}

TEST_CASE("a row that goes leaves the focus to its neighbour, and one that is scrolled away keeps it") {
  Window window;
  window.harness.ctx().request_focus(row_id(2));
  window.frames();
  window.gone = 2;
  window.frames();
  CHECK((window.has_focus(row_id(1)) || window.has_focus(row_id(3))));

  window.gone = -1;
  window.harness.ctx().request_focus(row_id(2));
  window.frames();
  window.harness.ctx().data().set(Id::of("scrolling"), ScrollState{{0, 1000}});
  window.frames();
  CHECK(window.shows(50));
  window.key(Key::ArrowDown);
  CHECK(window.has_focus(row_id(3)));
  CHECK(window.shows(4));
}

TEST_CASE("a list tells its whole length, and each row its place") {
  Window window;
  window.current = 51;
  set_listener(window.harness.ctx(), true);
  window.harness.ctx().data().set(Id::of("scrolling"), ScrollState{{0, 1000}});
  window.frames();
  CHECK(window.harness.find(LIST)->details->length == 100);
  const WidgetNode* row = window.harness.find("51");
  REQUIRE(row);
  CHECK(row->details->place_in_list == 52);
  CHECK(row->selected);
  CHECK_FALSE(window.harness.find("52")->selected);
}

TEST_CASE("radio buttons are one stop of Tab, which comes to the chosen one, with the arrows inside") {
  const auto button = [](Ui& ui, Id id, float x, WidgetNode::Kind kind, const char* value = "") {
    ui.interact(Rect::from_size({x, 0}, {20, 20}), id, Sense::clicks()).describe(kind, "", value);
  };
  // Also in a row of a list, such as a poll's in the messages.
  for (const bool is_in_row : {false, true}) {
    Harness harness{{300, 100}};
    const auto draw = [&](Ui& ui) {
      std::optional<Rows> rows;
      if (is_in_row) {
        rows.emplace(ui, Rows::List{.id = LIST, .name = "Messages", .is_history = true});
        rows->begin_row(BEFORE);
      }
      button(ui, BEFORE, 0, WidgetNode::Button);
      for (int i = 0; i < 3; ++i) button(ui, row_id(i), 40 + 20 * float(i), WidgetNode::Radio, i == 1 ? "on" : "off");
      button(ui, AFTER, 200, WidgetNode::Button);
      for (int i = 3; i < 5; ++i) button(ui, row_id(i), 160 + 20 * float(i), WidgetNode::Radio, "off");
    };
    const std::pair<Key, Id> steps[] = {
        {Key::Tab, BEFORE}, {Key::Tab, row_id(1)}, {Key::ArrowLeft, row_id(0)}, {Key::ArrowUp, row_id(2)},
        {Key::Tab, AFTER},  {Key::Tab, row_id(3)}, {Key::ArrowDown, row_id(4)}, {Key::ArrowRight, row_id(3)}};
    for (const auto& [key, expected] : steps) {
      harness.key(key);
      harness.frames(4, [&](Context& ctx) { CentralPanel{}.show(ctx, draw); });
      CHECK(harness.ctx().focused() == expected);
    }
  }
}

}
