#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/hand.h"
#include "toolkit/testing.h"
#include "toolkit/ui.h"

namespace toolkit::testing {

namespace {

constexpr Vec2 PLACE{120, 120};
constexpr Rect UNDER_POINTER = Rect::from_size({100, 100}, {40, 40}), ELSEWHERE = Rect::from_size({300, 100}, {40, 40});

struct Control {
  std::string_view id, name;
  Rect rect = UNDER_POINTER;
  bool must_be_seen = false, keeps_place = false;
};
using Picture = std::vector<Control>;

const Picture DECLINE{{"decline", "Decline"}, {"join", "Join Call", ELSEWHERE}};
const Picture JOIN{{"join", "Join Call"}};
const Picture ACCEPT{{"accept", "Accept", UNDER_POINTER, false, true}};
const Picture LEAVE{{"leave", "Disconnect", UNDER_POINTER, true}}, ROW{{"row", "Kitchen"}};

// Shows one picture until a control is clicked, and another one from the next frame on.
struct Screen {
  Picture picture, next;
  Harness harness{};
  std::string answered{};  // ids of the clicked controls
  std::optional<Vec2> menu_at{};
  bool opens_popout = false;

  void frame() {
    bool is_clicked = false;
    harness.frame([&](Context& ctx) {
      if (std::exchange(opens_popout, false)) popout_opens(ctx);
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        for (const Control& each : picture) {
          const Response response = ui.interact(each.rect, Id::of(each.id), Sense::click_and_drag());
          response.describe(WidgetNode::Button, each.name);
          if (each.must_be_seen) response.must_be_seen();
          if (each.keeps_place) response.keeps_place();
          if (!response.clicked() && !response.secondary_clicked()) continue;
          answered += std::string(each.id) + ' ';
          menu_at = response.pointer_pos();
          is_clicked = true;
        }
      });
    });
    if (is_clicked && !next.empty()) picture = next;
  }
  void click(PointerButton button = PointerButton::Primary) {
    harness.press(button);
    frame();
    harness.release(button);
    frame();
  }
  void start() {
    frame();
    harness.move(PLACE);
    frame();
  }
};

}

TEST_CASE("what came under a resting pointer doesn't get its next press, unless it was seen for a moment") {
  struct Case {
    const char* name;
    Picture before, after;
    const char* answered;
    double wait = 0.1;
    void (*meanwhile)(Screen&) = [](Screen&) {};
    PointerButton second = PointerButton::Primary;
  };
  const Picture page_1{{"next", "Next Page"}, {"row 1", "Ann", ELSEWHERE}};
  const Picture page_2{{"next", "Next Page"}, {"row 2", "Ben", ELSEWHERE}};
  const Case cases[] = {
      {"another control", DECLINE, JOIN, "decline "},
      {"another control, seen for a moment", DECLINE, JOIN, "decline join ", 0.3},
      {"after one that keeps its place", ACCEPT, ROW, "accept ", 0.4},
      {"after one that has kept its place", ACCEPT, ROW, "accept row ", 0.5},
      {"the same one, which now does something else", {{"mute", "Mute"}}, {{"mute", "Unmute"}}, "mute mute ", 0.3},
      {"the same one, which now must be seen",
       {{"accept", "Accept"}},
       {{"accept", "Remove Friend", UNDER_POINTER, true}},
       "accept ",
       0.7},
      {"after one that had to be seen", LEAVE, ROW, "leave ", 0.7},
      {"after one that had to be seen, seen as long", LEAVE, ROW, "leave row ", 0.8},
      {"nothing was there before", {{"away", "Close"}}, {{"away", "Close", ELSEWHERE}}, "away "},
      {"one that only has the id of the first", {{"row 1", "Ann"}}, {{"row 1", "Ben"}}, "row 1 "},
      {"a stepper", {{"more", "More"}}, {{"more", "More"}}, "more more "},
      {"paging", page_1, page_2, "next next "},
      {"a stepper whose button moves a little",
       {{"more", "+"}},
       {{"more", "+", UNDER_POINTER.moved({5, 0})}},
       "more more "},
      {"it came back", DECLINE, DECLINE, "decline decline ", 0.1,
       [](Screen& screen) {
         screen.picture = JOIN;
         screen.frame();
         screen.picture = DECLINE;
         screen.frame();
       }},
      {"another button", DECLINE, JOIN, "decline join ", 0.1, [](Screen&) {}, PointerButton::Secondary},
      {"a hand that went there", DECLINE, JOIN, "decline join ", 0.1,
       [](Screen& screen) { screen.harness.move(PLACE + Vec2{7, 0}); }},
      {"what was scrolled there", DECLINE, JOIN, "decline join ", 0.1,
       [](Screen& screen) { screen.harness.wheel({0, 9}); }},
      {"a popout opened beside it",
       {{"menu", "More"}},
       {{"menu", "More"}},
       "menu ",
       0.1,
       [](Screen& screen) {
         screen.opens_popout = true;
         screen.frame();
       }},
  };
  for (const Case& each : cases) {
    INFO(std::string(each.name));
    Screen screen{each.before, each.after};
    screen.start();
    screen.click();
    screen.frame();
    each.meanwhile(screen);
    screen.harness.advance(each.wait);
    screen.click(each.second);
    CHECK(screen.answered == each.answered);
  }
}

TEST_CASE("what came under a hand that was about to press doesn't get the press") {
  struct Case {
    const char* name;
    double rested, seen;  // seconds before the change, and after it
    Control after;
    const char* answered;
  };
  const Control other{"row 2", "Ben"};
  const Case cases[] = {
      {"a row has moved", 0.3, 0.1, other, ""},
      {"a row has moved, and the hand could react", 0.3, 0.2, other, "row 2 "},
      {"what shows under a pointer that has come", 0, 0.05, other, "row 2 "},
      {"the same one has counted on", 0.3, 0.05, {"row 1", "Ann, 2 unread"}, "row 1 "},
  };
  for (const Case& each : cases) {
    INFO(std::string(each.name));
    Screen screen{{{"row 1", "Ann"}}, {}};
    screen.start();
    screen.harness.advance(each.rested);
    screen.frame();
    screen.picture = {each.after};
    screen.frame();
    screen.harness.advance(each.seen);
    screen.click();
    CHECK(screen.answered == each.answered);
  }
}

TEST_CASE("a resting hand goes along with what moves away by itself, and what it clicked is what it meant") {
  const Picture before{{"row 1", "Ann"}, {"row 2", "Ben", UNDER_POINTER.moved({0, 50})}};
  const Picture after{{"row 1", "Ann", UNDER_POINTER.moved({0, -50})}, {"row 2", "Ben"}};
  const Picture covered{{"row 1", "Ann", UNDER_POINTER.moved({0, -50})},
                        {"call", "Accept", UNDER_POINTER.moved({0, -50})},
                        {"row 2", "Ben"}};
  struct Case {
    const char* name;
    Picture after;
    double seen;
    const char* answered;
    void (*meanwhile)(Screen&) = [](Screen&) {};
  };
  const Case cases[] = {
      {"at once", after, 0, "row 1 "},
      {"until the hand could react", after, 0.15, "row 1 "},
      {"the hand could react", after, 0.2, "row 2 "},
      {"something covers it", covered, 0.1, ""},
      {"the mouse has moved", after, 0, "row 2 ", [](Screen& screen) { screen.harness.move(PLACE + Vec2{7, 0}); }},
  };
  for (const Case& each : cases) {
    for (const bool has_pressed : {false, true}) {
      INFO(std::string(each.name), has_pressed ? " after a click" : "");
      Screen screen{before, {}};
      screen.start();
      if (has_pressed) screen.click();
      screen.answered.clear();
      screen.harness.advance(0.4);
      screen.frame();
      screen.picture = each.after;
      screen.frame();
      screen.harness.advance(each.seen);
      screen.frame();
      each.meanwhile(screen);
      screen.click();
      CHECK(screen.answered == each.answered);
    }
  }
}

TEST_CASE("so it does where the window says what was seen there") {
  Screen screen{{{"row 1", "Ann"}, {"row 2", "Ben", UNDER_POINTER.moved({0, 50})}}, {}};
  screen.start();
  screen.harness.advance(0.4);
  screen.frame();
  screen.picture = {{"row 1", "Ann", UNDER_POINTER.moved({0, -50})}, {"row 2", "Ben"}};
  screen.frame();
  screen.frame();
  Context& ctx = screen.harness.ctx();
  for (const bool pressed : {true, false}) {
    const double now = ctx.input().time;
    screen.harness.event(
        event::PointerPress{PLACE, PointerButton::Primary, pressed, {}, now, seen_at(ctx, PLACE, now)});
    screen.frame();
  }
  CHECK(screen.answered == "row 1 ");
  CHECK(screen.menu_at == PLACE);
}

TEST_CASE("what opens a microphone takes a press only from who can have seen it there") {
  const Picture join{{"join", "Join Call", UNDER_POINTER, true}};
  struct Case {
    const char* name;
    Picture before;
    double seen;
    const char* answered;
    std::vector<Event> meanwhile{};
  };
  const Case cases[] = {
      {"it came to a resting pointer", {}, 0.6, ""},
      {"the pointer has moved", {}, 0.6, "", {event::PointerMoved{PLACE - Vec2{9, 0}}, event::PointerMoved{PLACE}}},
      {"the wheel was turned", {}, 0.6, "", {event::Wheel{false, {0, 9}, {}}}},
      {"the button did something else", {{"join", "Mute"}}, 0.6, ""},
      {"it was seen", {}, 0.8, "join "},
      {"it was there all the time", join, 0, "join "},
  };
  for (const Case& each : cases) {
    INFO(std::string(each.name));
    Screen screen{each.before, {}};
    screen.start();
    screen.harness.advance(1);
    screen.frame();
    screen.picture = join;
    screen.frame();
    screen.harness.advance(each.seen);
    for (const Event& event : each.meanwhile) screen.harness.event(event);
    screen.frame();
    screen.click();
    CHECK(screen.answered == each.answered);
  }
}

TEST_CASE("a mouse that trembles rests all the same") {
  Screen screen{{{"row 1", "Ann"}}, {}};
  screen.start();
  screen.harness.advance(0.3);
  screen.frame();
  screen.picture = {{"row 2", "Ben"}};
  screen.frame();
  screen.harness.advance(0.05);
  screen.harness.event(event::PointerMoved{PLACE + Vec2{1, 0}});
  screen.frame();
  screen.click();
  CHECK(screen.answered == "");
}

TEST_CASE("what comes a while after a press has to be seen, too") {
  Screen screen{{{"row 1", "Ann"}}, {}};
  screen.start();
  screen.click();
  screen.harness.advance(0.2);
  screen.picture = {{"call", "Accept"}};
  screen.frame();
  screen.harness.advance(0.1);
  screen.click();
  CHECK(screen.answered == "row 1 ");
}

TEST_CASE("what the hand itself has dragged doesn't carry it") {
  constexpr Vec2 WAY{12, 0};
  Screen screen{{{"handle", "Volume"}}, {}};
  screen.start();
  screen.harness.press();
  screen.frame();
  screen.harness.move(PLACE + WAY);
  screen.frame();
  screen.picture = {{"handle", "Volume", UNDER_POINTER.moved(WAY)}};
  screen.frame();
  screen.harness.release();
  screen.frame();
  screen.frame();
  CHECK(screen.harness.ctx().input().pointer.latest_pos == PLACE + WAY);
}

TEST_CASE("what moves away while the button is down is clicked all the same") {
  Screen screen{{{"row 1", "Ann"}}, {}};
  screen.start();
  screen.harness.press();
  screen.frame();
  for (const float up : {50.f, 100.f}) {
    screen.picture = {{"row 1", "Ann", UNDER_POINTER.moved({0, -up})}, {"row 2", "Ben"}};
    screen.frame();
    screen.harness.advance(0.25);
  }
  screen.harness.release();
  screen.frame();
  CHECK(screen.answered == "row 1 ");
}

TEST_CASE("a press that means nothing closes nothing, drags nothing, takes no focus and doesn't prolong the time") {
  Screen screen{DECLINE, JOIN};
  Context& ctx = screen.harness.ctx();
  screen.start();
  screen.click();
  screen.frame();
  ctx.request_focus(Id::of("join"));
  screen.frame();
  screen.picture = {{"join", "Join Call", ELSEWHERE}, {"leave", "Leave"}};
  screen.frame();
  screen.harness.advance(0.2);
  screen.harness.press();
  screen.frame();
  CHECK_FALSE(ctx.input().pointer.any_pressed());
  CHECK(ctx.has_focus(Id::of("join")));
  screen.harness.event(event::PointerMoved{PLACE + Vec2{30, 0}});
  screen.frame();
  CHECK_FALSE(ctx.last_response(Id::of("leave"))->dragged());
  screen.harness.event(event::PointerMoved{PLACE});
  screen.harness.release();
  screen.frame();
  CHECK(screen.answered == "decline ");
}

TEST_CASE("a swallowed press doesn't prolong the time") {
  Screen screen{DECLINE, JOIN};
  screen.start();
  screen.click();
  screen.frame();
  for (int i = 0; i < 3; ++i) {
    screen.harness.advance(0.1);
    screen.click();
  }
  CHECK(screen.answered == "decline join ");
}

TEST_CASE("all clicks of a triple one mean the same, however slow") {
  Screen screen{DECLINE, JOIN};
  screen.start();
  screen.click();
  screen.frame();
  for (int i = 0; i < 2; ++i) {
    screen.harness.advance(0.2);
    screen.click();
  }
  CHECK(screen.answered == "decline ");
  screen.harness.advance(0.3);
  screen.click();
  CHECK(screen.answered == "decline join ");
}

// All four events arrive together after the stall.
TEST_CASE("after a stall each click counts by its own time, and means the picture that was shown then") {
  struct Case {
    const char* name;
    Picture after;
    double second_at;
    const char* answered;
    bool is_double;
  };
  const Case cases[] = {
      {"a double click", DECLINE, 1.1, "decline decline ", true},
      {"two slow clicks", DECLINE, 1.7, "decline decline ", false},
      {"two slow clicks, and the second one's control has gone", JOIN, 1.7, "decline ", false},
  };
  for (const Case& each : cases) {
    INFO(std::string(each.name));
    Screen screen{DECLINE, each.after};
    screen.start();
    Context& ctx = screen.harness.ctx();
    picture_is_shown(ctx, 0.5);
    const auto click = [&](double time) {
      event::PointerPress press{PLACE, PointerButton::Primary, true, {}, time, seen_at(ctx, PLACE, time)};
      event::PointerPress release = press;
      release.pressed = false;
      return std::pair{press, release};
    };
    const auto first = click(1), second = click(each.second_at);
    screen.harness.advance(5);
    bool is_double = false;
    for (const auto& [press, release] : {first, second}) {
      screen.harness.event(press);
      screen.harness.event(release);
      screen.frame();
      screen.frame();
      const auto before = ctx.last_response(Id::of("decline"));
      is_double = before && before->double_clicked();
    }
    CHECK(screen.answered == each.answered);
    CHECK(is_double == each.is_double);
  }
}

TEST_CASE("a press made while a frame was drawn means the picture before it") {
  Screen screen{DECLINE, {}};
  screen.start();
  Context& ctx = screen.harness.ctx();
  const Id decline = seen_at(ctx, PLACE, ctx.input().time);
  screen.picture = JOIN;
  screen.frame();
  picture_is_shown(ctx, 1);
  CHECK(seen_at(ctx, PLACE, 0.9) == decline);
  CHECK(seen_at(ctx, PLACE, 1.1) != decline);
}

TEST_CASE("a pointer that jumps away from what took it along is pressed where it is") {
  Screen screen{DECLINE, {}};
  screen.start();
  Context& ctx = screen.harness.ctx();
  const Id decline = seen_at(ctx, PLACE, ctx.input().time);
  screen.harness.move(ELSEWHERE.center());
  screen.frame();
  screen.harness.advance(0.5);
  screen.frame();
  screen.picture = {{"decline", "Decline"}, {"join", "Join Call", ELSEWHERE.moved({0, 100})}};
  screen.frame();
  screen.harness.move(PLACE);
  screen.frame();
  picture_is_shown(ctx, 1);
  CHECK(seen_at(ctx, PLACE, 0.9) == decline);
}

}
