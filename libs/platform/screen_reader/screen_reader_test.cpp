/*
 * Tests the bridge from the other side of the bus: a listener plays the screen reader, and the
 * tests compare the objects and events that reach it with the pictures shown. Both sides work at
 * their own pace, so the tests poll with `eventually` instead of expecting a result at once. The
 * `Read` fixture connects the two. The last three tests need no bus and call the text functions
 * directly.
 */
#include <algorithm>
#include <chrono>
#include <ostream>
#include <thread>

#include <doctest/doctest.h>

#include "platform/screen_reader/bridge.h"
#include "platform/screen_reader/names_in_text.h"
#include "platform/screen_reader/testing/listener.h"
#include "platform/screen_reader/text_units.h"

namespace screen_reader {
namespace {

using namespace std::chrono_literals;
using testing::Object;

// Tries at once and then every 5 ms, so it gives up after about 20 seconds. The condition may run
// many times and must bear that.
bool eventually(auto condition) {
  for (int tries = 0; tries < 4000; ++tries, std::this_thread::sleep_for(5ms))
    if (condition()) return true;
  return false;
}

// A window with a dialog that has a field and a button.
Tree window(std::string written = "", size_t caret = 0) {
  // `parent` is a place in the list, not an id: the field and the button are under place 1, the
  // dialog with id 10. Tests change the field as nodes[2] and the button as nodes[3]. The caret
  // counts characters, not bytes.
  auto text = std::make_shared<FieldText>();
  text->content = std::move(written);
  text->anchor = text->caret = caret;
  Tree tree{.is_active = true};
  tree.nodes = {
      {.id = WINDOW, .role = Role::Window, .name = "TalVerno", .box = {0, 0, 800, 600}},
      {.id = 10, .parent = 0, .role = Role::Dialog, .name = "Nickname", .box = {100, 100, 300, 200}},
      {.id = 11, .parent = 1, .role = Role::Field, .name = "Name", .box = {110, 120, 200, 20}, .is_focused = true},
      {.id = 12, .parent = 1, .role = Role::Button, .name = "Save", .box = {110, 160, 90, 30}, .is_clickable = true},
  };
  tree.nodes[2].text = text;
  return tree;
}

// The order of the members matters: the bridge is destroyed first, while the listener and the
// counter that its callback increases still exist.
struct Read {
  testing::Listener listener;
  std::atomic<int> wakes = 0;
  Bridge bridge{"TalVerno", [this] { ++wakes; }};

  void listen() {
    listener.listen();
    REQUIRE(eventually([&] { return bridge.is_active() && listener.has_program(); }));
  }
  // Waits for the number of objects, with one more for the program. A picture with as many nodes
  // as the last one passes at once, so tests of such changes call `bridge.show` and wait for an
  // event.
  void show(Tree tree) {
    const size_t count = tree.nodes.size() + 1;
    bridge.show(std::move(tree));
    REQUIRE(eventually([&] { return listener.objects().size() == count; }));
  }
  // Events that don't match are dropped, so tests that care about the order collect them on their
  // own.
  bool hears(const std::string& event) {
    return eventually([&] {
      for (const std::string& told : listener.take_events())
        if (told == event) return true;
      return false;
    });
  }
};

}

TEST_CASE_FIXTURE(Read, "screen reader: nobody is told anything until somebody listens, and after that one has gone") {
  bridge.show(window());
  CHECK_FALSE(bridge.is_active());
  listen();
  show(window());
  CHECK(listener.find("Save").parent == listener.find("Nickname").path);
  CHECK(listener.find("Name").is(testing::FOCUSED));

  // The test runs from its start with a new fixture for each of the two endings. Both must leave a
  // bridge that can be listened to again.
  SUBCASE("it says so") {
    listener.listen(false);
  }
  SUBCASE("its bus crashes") {
    listener.lose_bus();
  }
  REQUIRE(eventually([&] { return !bridge.is_active(); }));
  listen();
  show(window());
  CHECK(listener.find("TalVerno").path == "/org/a11y/atspi/accessible/root");
}

TEST_CASE_FIXTURE(Read, "screen reader: what differs between two pictures is told, and nothing else") {
  listen();
  show(window("Än"));
  listener.take_events();
  // The first two letters are the same, so only "da" is new, at 2. In bytes that would be 3, as
  // "Ä" takes two.
  bridge.show(window("Ända", 4));
  CHECK(hears("insert 2 da: Name"));
  // Here the common end "da" stays, and "Än" before it is deleted.
  bridge.show(window("Öda", 1));
  CHECK(hears("delete 0 Än: Name"));

  Tree toast = window("Öda", 1);
  toast.nodes.push_back({.id = 20, .parent = 0, .role = Role::Notice, .name = "Saved"});
  toast.nodes[2].is_focused = false;
  toast.nodes[3].is_focused = true;
  show(std::move(toast));
  CHECK(eventually([&] {
    const auto told = listener.take_events();
    // The notice is told once, and the focus comes last.
    return std::ranges::count(told, "showing 1: Saved") == 1 && told.back() == "focused 1: Save";
  }));
}

TEST_CASE_FIXTURE(Read,
                  "screen reader: what had the focus is defunct before the next control has it, but not in a dialog") {
  for (const Role role : {Role::Dialog, Role::Panel}) {
    listen();
    show(window());
    listener.take_events();
    // None of the old ids except the window's remain, so the field that had the focus is gone.
    bridge.show({.nodes = {{.id = WINDOW, .role = Role::Window, .name = "TalVerno"},
                           {.id = 30, .parent = 0, .role = role, .name = "Next"},
                           {.id = 31, .parent = 1, .role = Role::Button, .name = "Done", .is_focused = true}},
                 .is_active = true});
    std::vector<std::string> told;
    REQUIRE(eventually([&] {
      std::ranges::move(listener.take_events(), std::back_inserter(told));
      return std::ranges::count(told, "focused 1: Done") > 0;
    }));
    const auto focused = std::ranges::find(told, "focused 1: Done");
    // The left side is true if nothing was defunct before the new focus. That must hold for the
    // dialog and must not for the panel.
    CHECK((std::find(told.begin(), focused, "defunct: ") == focused) == (role == Role::Dialog));
  }
}

TEST_CASE_FIXTURE(Read, "screen reader: a field that gets the focus by the first letter is named, not its caret") {
  listen();
  Tree outside = window("", 0);
  outside.nodes[2].is_focused = false;
  outside.nodes[3].is_focused = true;
  show(std::move(outside));
  listener.take_events();
  // The focus and the letter arrive in the same picture. The focus must be the last event, and the
  // insertion isn't told at all.
  bridge.show(window("h", 1));
  std::vector<std::string> told;
  REQUIRE(eventually([&] {
    std::ranges::move(listener.take_events(), std::back_inserter(told));
    return !told.empty() && told.back() == "focused 1: Name";
  }));
  CHECK(std::ranges::count(told, "insert 0 h: Name") == 0);
}

TEST_CASE_FIXTURE(Read, "screen reader: a tick is told once") {
  listen();
  Tree tree = window();
  tree.nodes.push_back({.id = 20, .parent = 0, .role = Role::CheckBox, .name = "Contrast"});
  show(tree);
  listener.take_events();
  // Both flags are set, but `states_of` leaves out "selected" for what can be ticked.
  tree.nodes.back().is_checked = tree.nodes.back().is_selected = true;
  bridge.show(std::move(tree));
  CHECK(hears("checked 1: Contrast"));
  CHECK_FALSE(listener.find("Contrast").is(testing::SELECTED));
}

TEST_CASE_FIXTURE(Read, "screen reader: clicks and texts come back as requests, and wrong questions as errors") {
  listen();
  show(window("old"));
  CHECK(listener.act(listener.find("Save")));
  CHECK(listener.write(listener.find("Name"), "new"));
  const auto requests = bridge.take_requests();
  REQUIRE(requests.size() == 2);
  CHECK(requests[0].kind == Request::Click);
  CHECK(requests[0].node == 12);
  CHECK(requests[1].text == "new");
  // The new text replaces all three letters of "old".
  CHECK(requests[1].end == 3);

  const std::string save = listener.find("Save").path;
  // Save has no children, so each of these is out of range, including the extremes of the type.
  for (const int32_t number : {-1, 2, INT32_MAX, INT32_MIN}) {
    CHECK_FALSE(listener.ask_wrongly(save, "org.a11y.atspi.Accessible.GetChildAtIndex", number).empty());
    CHECK_FALSE(listener.ask_wrongly(save, "org.a11y.atspi.Action.DoAction", number).empty());
  }
  // Save has id 12, so the longer path asks for 129, which no node has. The line below asks a
  // button for an interface that only nodes with text have.
  CHECK_FALSE(listener.ask_wrongly(save + "9", "org.a11y.atspi.Action.DoAction", 0).empty());
  CHECK_FALSE(listener.ask_wrongly(save, "org.a11y.atspi.Text.SetCaretOffset", 0).empty());
}

TEST_CASE_FIXTURE(Read, "screen reader: it says which keys are its commands") {
  listen();
  const auto is_taken = [&](uint64_t question) {
    bridge.tell_key({.is_pressed = true, .symbol = ';', .text = ";", .writes = true, .question = question});
    std::vector<KeyAnswer> answers;
    // The answers are kept from within the condition, since taking them again could find none.
    REQUIRE(eventually([&] { return !(answers = bridge.take_key_answers()).empty(); }));
    CHECK(answers.front().question == question);
    return answers.front().is_taken;
  };
  CHECK_FALSE(is_taken(1));
  listener.take_keys();
  CHECK(is_taken(2));
}

TEST_CASE_FIXTURE(Read, "screen reader: a listener that asks without end fills no memory") {
  listen();
  show(window());
  const Object save = listener.find("Save");
  int taken = 0;
  // Nobody takes the requests during the loop, so after 256 of them the rest are refused.
  for (int i = 0; i < 1000; ++i) taken += listener.act(save);
  CHECK(taken == 256);
  CHECK(bridge.take_requests().size() == 256);
}

TEST_CASE("screen reader: the word, line and paragraph around a place") {
  // The first break is a wrap at 11, where the place belongs to the second line. The newline at 16
  // is in no line's span, yet it's part of the line and paragraph that it ends. At 21, the end of
  // the text, there is no letter, but still a line.
  FieldText text{.content = "Grüß Gott, Welt.\nZwei", .lines = {{0, 11, {}}, {11, 16, {}}, {17, 21, {}}}};
  struct Case {
    size_t place;
    Unit unit;
    std::string_view part;
  };
  for (const auto& [place, unit, part] : std::initializer_list<Case>{
           {2, Unit::Character, "ü"},
           {1, Unit::Word, "Grüß "},
           {4, Unit::Word, "Grüß "},
           {3, Unit::Line, "Grüß Gott, "},
           {11, Unit::Line, "Welt.\n"},
           {21, Unit::Line, "Zwei"},
           {12, Unit::Paragraph, "Grüß Gott, Welt.\n"},
           {21, Unit::Character, ""},
       }) {
    CAPTURE(place);
    CHECK(part_of(text.content, unit_at(text, place, unit)) == part);
  }
}

TEST_CASE("screen reader: a name stands in place of the letters behind it, and is asked for as a whole") {
  using Letters = std::vector<Line::Letter>;
  FieldText text{.content = "é <@7> <@8>", .anchor = 2, .caret = 6};
  text.lines = {{0, 11, {0, 0, 110, 9}, Letters(11)}};
  // Each written letter is 10 wide, so "<@7>" covers 20 to 60 and "<@8>" 70 to 110. A name keeps
  // the box of its letters and shares it out evenly: "@B" has 40 for two letters, 20 each.
  for (int i = 0; i < 11; ++i) text.lines[0].letters[size_t(i)] = {10 * i, 10 * i + 10};
  put_names(text, std::vector<ShownName>{{{2, 6}, "@Dan Okafor"}, {{7, 11}, "@B"}});
  CHECK(text.content == "é @Dan Okafor @B");
  CHECK(text.anchor == 2);
  CHECK(text.caret == 13);
  CHECK(text.lines[0].end == 16);
  CHECK(box_of(text, {}, {2, 13}) == Box{20, 0, 40, 9});
  CHECK(box_of(text, {}, {14, 15}) == Box{70, 0, 20, 9});
  CHECK(part_of(text.content, unit_at(text, 2, Unit::Word)) == "@Dan Okafor ");
  CHECK(part_of(text.content, unit_at(text, 15, Unit::Word)) == "@B");
  // Any part of a name gives all of its letters. An empty span inside a name goes to the
  // beginning, {4, 4} to {2, 2}, and one at its end stays behind it, {13, 13} to {6, 6}.
  constexpr std::pair<Span, Span> HEARD_AND_WRITTEN[] = {{{0, 2}, {0, 2}}, {{2, 13}, {2, 6}},  {{4, 5}, {2, 6}},
                                                         {{4, 4}, {2, 2}}, {{13, 13}, {6, 6}}, {{0, 16}, {0, 11}}};
  for (const auto& [heard, written] : HEARD_AND_WRITTEN) {
    CAPTURE(heard.begin);
    CAPTURE(heard.end);
    CHECK(written_span(text, heard) == written);
  }
}

TEST_CASE("screen reader: a letter's box is where the letter stands") {
  const Box field{100, 10, 300, 20};
  FieldText text{.content = "Will",
                 .lines = {{0, 4, {105, 12, 40, 16}, {{105, 125}, {125, 130}, {130, 137}, {137, 145}}}}};
  CHECK(box_of(text, field, {0, 1}) == Box{105, 12, 20, 16});
  CHECK(box_of(text, field, {1, 3}) == Box{125, 12, 12, 16});
  // Behind the last letter the box has no width, but still a position and a height.
  CHECK(box_of(text, field, {4, 5}) == Box{145, 12, 0, 16});
  CHECK(place_at(text, field, 128, 15) == 1);
  // A point to the right of the text gives the last letter, 3, not the end, 4.
  CHECK(place_at(text, field, 390, 15) == 3);
  text.lines.clear();
  // Without lines, the field's width is divided evenly: 300 by 4 letters is 75, so letter 1 begins
  // at 175.
  CHECK(box_of(text, field, {1, 2}) == Box{175, 10, 75, 20});
}

}
