#include <ctime>

#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/keyboard.h"
#include "toolkit/movement.h"
#include "toolkit/testing.h"
#include "toolkit/widgets.h"

using namespace std::string_view_literals;

namespace toolkit::testing {

namespace {

constexpr Modifiers CTRL{.ctrl = true};
constexpr Modifiers SHIFT{.shift = true};

// A field that has the focus, alone on the screen.
struct Typed {
  explicit Typed(std::string start = "", bool multiline = false) : text(std::move(start)) {
    edit.multiline = multiline;
    harness.ctx().request_focus(edit.id);
    frame();
  }

  void frame() {
    platform = harness
                   .frame([this](Context& ctx) {
                     CentralPanel{.frame = Frame{}}.show(ctx, [this](Ui& ui) {
                       output.emplace(edit.place(ui));
                       lost_focus = output->response.lost_focus();
                     });
                   })
                   .platform;
  }
  void key(Key key, Modifiers modifiers = {}) {
    harness.key(key, modifiers);
    frame();
  }
  void keys(Key each, int times, Modifiers modifiers = {}) {
    for (; times > 0; --times) key(each, modifiers);
  }
  void type(std::string_view letters) {
    harness.type(letters);
    frame();
  }
  void event(Event event) {
    harness.event(std::move(event));
    frame();
  }
  // The middle of a row, at the left edge of a letter.
  Vec2 at(size_t character) const {
    return output->galley->caret_rect_at_char(character, true).moved(output->galley_pos).center();
  }
  CursorRange selection() const { return *output->selection; }

  std::string text;
  TextEdit edit{.text = text, .name = "Text"sv, .id = Id::of("field"), .width = 300};
  Harness harness{{400, 300}};
  std::optional<TextEdit::Output> output;
  PlatformOutput platform;
  bool lost_focus = false;
};

}

TEST_CASE("a token is one letter to every key, also to those of one late frame") {
  struct Case {
    const char* name;
    std::vector<Event> events;
    const char* text;
  };
  const auto key = [](Key key, Modifiers held = {}) {
    return event::KeyPress{.key = key, .pressed = true, .modifiers = held};
  };
  const event::Text x{"x"};
  const Case cases[] = {
      {"each Backspace takes one", {key(Key::Backspace), key(Key::Backspace)}, "a <1>"},
      {"a slip behind it", {x, key(Key::Backspace)}, "a <1> <22>"},
      {"over it and on", {key(Key::ArrowLeft), x}, "a <1> x<22>"},
      {"out of it again", {key(Key::ArrowLeft), key(Key::ArrowRight), x}, "a <1> <22>x"},
      {"Delete", {key(Key::ArrowLeft), key(Key::Delete), key(Key::Backspace)}, "a <1>"},
      {"a word", {key(Key::Backspace, CTRL), key(Key::Backspace, CTRL)}, "a "},
      {"selected", {key(Key::ArrowLeft, SHIFT), x}, "a <1> x"},
  };
  for (const Case& each : cases) {
    INFO(std::string(each.name));
    Typed field("a <1> <22>");
    field.edit.tokens = [](std::string_view text) {
      std::vector<CursorRange> tokens;
      for (size_t at = 0; (at = text.find('<', at)) != text.npos; ++at) tokens.push_back({at, text.find('>', at) + 1});
      return tokens;
    };
    for (const Event& event : each.events) field.harness.event(event);
    field.frame();
    CHECK(field.text == each.text);
  }
}

TEST_CASE("letters come where the cursor is, words go as one") {
  Typed field("one two");
  field.type("!");
  field.key(Key::ArrowLeft, CTRL);
  field.type("and ");
  CHECK(field.output->response.changed());
  CHECK(field.text == "one and two!");
  field.key(Key::Backspace, CTRL);
  CHECK(field.text == "one two!");
  field.key(Key::End);
  field.keys(Key::ArrowLeft, 2, SHIFT);
  field.type("x");
  CHECK(field.text == "one twx");
  field.key(Key::Home);
  field.key(Key::Delete);
  CHECK(field.text == "ne twx");
}

TEST_CASE("an emoji of many characters is passed and taken back as one") {
  Typed field("a👩‍👧b");
  field.key(Key::ArrowLeft);
  field.key(Key::Backspace);
  CHECK(field.text == "ab");
}

TEST_CASE("steps are taken back and done again") {
  Typed field;
  for (const char letter : std::string_view("hello")) field.type(std::string(1, letter));
  field.harness.advance(2);
  field.type(" you");
  field.key(Key::Z, CTRL);
  CHECK(field.text == "hello");
  field.key(Key::Z, CTRL);
  CHECK(field.text.empty());
  field.key(Key::Y, CTRL);
  field.key(Key::Z, {.ctrl = true, .shift = true});
  CHECK(field.text == "hello you");

  // Text that a screen inserts is also a step to undo.
  field.text = "hello 🙂 you";
  field.frame();
  field.key(Key::Z, CTRL);
  CHECK(field.text == "hello you");
}

TEST_CASE("a form that opens for something else takes back nothing of the last one") {
  Typed field{"general"};
  field.type("s");
  field.harness.frame([](Context&) {});
  field.text = "recipes";
  field.frame();
  field.type("!");
  field.keys(Key::Z, 3, CTRL);
  CHECK(field.text == "recipes");
}

TEST_CASE("what is pasted fits the field") {
  Typed field("ab");
  field.edit.char_limit = 8;
  field.key(Key::ArrowLeft);
  field.event(event::Paste{"1\r\n2\n345678"});
  CHECK(field.text == "a1 2 34b");

  Typed page("", true);
  page.event(event::Paste{"1\r\n2"});
  CHECK(page.text == "1\n2");
}

TEST_CASE("Enter ends one line and breaks a longer text") {
  Typed field("name");
  field.key(Key::Enter);
  CHECK(field.lost_focus);
  CHECK(field.harness.ctx().input().key_pressed(Key::Enter));
  CHECK(field.text == "name");

  Typed page("name", true);
  page.key(Key::Enter, SHIFT);
  CHECK(page.text == "name\n");
}

TEST_CASE("copying, cutting, and what a password keeps to itself") {
  Typed field("secret");
  field.key(Key::A, CTRL);
  field.event(event::Copy{});
  CHECK(field.platform.copied_text == "secret");
  field.edit.password = true;
  field.event(event::Cut{});
  CHECK(field.text == "secret");
  CHECK(field.platform.copied_text.empty());
  CHECK(field.harness.painted("••••••"));
  CHECK_FALSE(field.harness.painted("secret"));
  CHECK(is_typing_password(field.harness.ctx()));
}

TEST_CASE("presses select by letters, words and paragraphs") {
  Typed field("first line\nsecond line", true);
  const auto press = [&](size_t character) {
    field.harness.move(field.at(character));
    field.harness.press();
    field.frame();
    field.harness.release();
    field.frame();
  };
  press(8);
  CHECK(field.selection() == CursorRange{8, 8});
  press(8);
  CHECK(field.selection() == CursorRange{6, 10});
  press(8);
  CHECK(field.selection() == CursorRange{0, 10});

  field.harness.advance(1);
  field.harness.move(field.at(2));
  field.harness.press();
  field.frame();
  field.harness.move(field.at(14));
  field.frame();
  CHECK(field.selection() == CursorRange{2, 14});
}

TEST_CASE("Up and Down keep to their column") {
  Typed field("a long first line\nab\nanother long line", true);
  field.key(Key::ArrowUp);
  field.key(Key::ArrowUp);
  const size_t high = field.selection().cursor;
  CHECK(high > 12);
  field.keys(Key::ArrowDown, 2);
  CHECK(field.selection().cursor == field.text.size());
  field.keys(Key::ArrowUp, 3);
  CHECK(field.selection().cursor == 0);
}

TEST_CASE("arrows go where they point in text of both directions") {
  // On the screen: "ab" and then the three letters from right to left.
  Typed field("ab אבג");
  field.key(Key::Home);
  std::vector<size_t> places;
  std::vector<float> x;
  for (int i = 0; i < 6; ++i) {
    field.key(Key::ArrowRight);
    places.push_back(field.selection().cursor);
    x.push_back(field.at(places.back()).x);
  }
  CHECK(std::ranges::is_sorted(x));
  CHECK(std::set(places.begin(), places.end()).size() == 6);
  field.keys(Key::ArrowLeft, 6);
  CHECK(field.selection().cursor == 0);
}

TEST_CASE("an input method's text stands at the cursor until it is settled") {
  Typed field("ab");
  field.key(Key::ArrowLeft);
  field.event(event::ImePreedit{"に"});
  field.event(event::ImePreedit{"にほ"});
  CHECK(field.text == "aにほb");
  CHECK(field.output->composing == CursorRange{1, 3});
  CHECK(field.platform.ime);
  field.event(event::ImeCommit{"日本"});
  CHECK(field.text == "a日本b");
  CHECK(field.selection() == CursorRange{3, 3});
  field.key(Key::Z, CTRL);
  CHECK(field.text == "ab");

  field.event(event::ImePreedit{"にほ", 0, 0, 1});  // its first part is being converted
  CHECK(field.selection() == CursorRange{1, 1});
  field.event(event::ImeDisabled{});
  CHECK(field.selection() == CursorRange{3, 3});
}

TEST_CASE("undo ends at what was pasted beside an input method's unfinished text, and redo still works") {
  Typed field;
  field.event(event::ImePreedit{"にほ"});
  field.event(event::Paste{"one"});
  field.event(event::ImeCommit{"日本"});
  REQUIRE(field.text == "日本one");
  field.keys(Key::Z, 2, CTRL);
  CHECK(field.text == "one");
  field.key(Key::Y, CTRL);
  CHECK(field.text == "日本one");
}

TEST_CASE("the caret blinks while it is used, and then lets the program rest") {
  Typed field("one");
  const auto blinks = [&] {
    field.frame();
    return next_movement(field.harness.ctx()).has_value();
  };
  CHECK(blinks());
  field.harness.advance(11);
  CHECK_FALSE(blinks());
  field.type("!");
  CHECK(blinks());
}

TEST_CASE("what an input method leaves unsettled is taken back like typed letters") {
  Typed field;
  field.type("hello");
  field.key(Key::Home);
  field.event(event::ImePreedit{"に"});
  field.harness.move(field.at(6));
  field.frame();
  field.harness.press();
  field.frame();
  field.harness.release();
  field.frame();
  REQUIRE(field.text == "にhello");
  field.key(Key::Z, CTRL);
  CHECK(field.text == "hello");
  field.key(Key::Z, CTRL);
  CHECK(field.text.empty());
}

TEST_CASE("what is composed when another field takes the keyboard stays") {
  Typed field;
  field.event(event::ImePreedit{"に"});
  field.harness.ctx().surrender_focus(field.edit.id);
  bool is_drawn_meanwhile = false;
  SUBCASE("in a field that is still there") {
    is_drawn_meanwhile = true;
  }
  SUBCASE("in one that comes back") {}
  if (is_drawn_meanwhile) field.frame();
  field.harness.ctx().request_focus(field.edit.id);
  field.event(event::ImePreedit{"ほ"});
  CHECK(field.text == "にほ");
}

TEST_CASE("a long line moves sideways to show the cursor") {
  Typed field(std::string(200, 'm'));
  const auto cursor_is_seen = [&] {
    const Rect& clip = field.output->text_clip;
    return field.at(field.selection().cursor).x >= clip.min.x && field.at(field.selection().cursor).x <= clip.max.x;
  };
  CHECK(cursor_is_seen());
  CHECK(field.output->galley_pos.x < 0);
  field.key(Key::Home);
  CHECK(cursor_is_seen());
  CHECK(field.output->galley_pos.x == 4);
}

TEST_CASE("a screen reads and writes the selection, and the text under it") {
  Typed field("hello");
  const Id id = field.edit.id;
  CHECK(field.harness.ctx().data().get<TextEditState>(id)->selection == CursorRange{5, 5});
  field.harness.ctx().data().set(id, TextEditState{CursorRange{0, 99}});
  field.type("bye");
  CHECK(field.text == "bye");
  field.text = "goodbye";
  field.type("!");
  CHECK(field.text == "goodbye!");
}

TEST_CASE("a megabyte in one line or in many is typed into without a pause") {
  std::string text;
  while (text.size() < 1 << 20) text += "lorem ipsum ";
  for (const bool multiline : {false, true}) {
    Typed field(text, multiline);
    const std::clock_t start = std::clock();  // this program's own time, however busy the machine is
    for (int i = 0; i < 10; ++i) field.type("x");
    CHECK(std::clock() - start < CLOCKS_PER_SEC / 2);
    CHECK(field.text.ends_with("lorem ipsum xxxxxxxxxx"));
    field.key(Key::Home, CTRL);
    field.type("At the start: ");
    CHECK(field.text.starts_with("At the start: lorem"));
  }
}

TEST_CASE("what is pasted late comes to the place that it had at the key press") {
  const auto arrives = [](uint64_t number, const char* words) { return event::Arrival{number, event::Paste{words}}; };
  Typed field("one ");
  field.key(Key::End);
  field.event(event::Paste{.awaited = 1});
  field.event(event::Paste{.awaited = 2});
  field.type("four one ");
  CHECK(field.text == "one four one ");
  SUBCASE("whatever is typed around it") {
    field.key(Key::Home);
    field.type("one ");
    field.event(arrives(2, "three "));
    field.type("and ");
    field.event(arrives(1, "two "));
    CHECK(field.text == "one and one two three four one ");
    CHECK(field.selection() == CursorRange{8, 8});
  }
  SUBCASE("also when the screen changes the text, and the keyboard is elsewhere") {
    field.text = "zero " + field.text;
    field.harness.ctx().surrender_focus(field.edit.id);
    field.event(arrives(1, "two "));
    CHECK(field.output->response.changed());
    field.event(arrives(2, "three "));
    CHECK(field.text == "zero one two three four one ");
  }
  SUBCASE("and can be taken back") {
    field.event(arrives(1, "two "));
    field.key(Key::Z, CTRL);
    CHECK(field.text == "one four one ");
  }
  SUBCASE("but not in another text") {
    field.text = "Zoë";
    field.event(arrives(1, "two "));
    CHECK(field.text == "Zoë");
  }
}

TEST_CASE("what is pasted late takes the place of what was selected, but not of what was typed since") {
  Typed field("one two");
  field.key(Key::ArrowLeft, {.ctrl = true, .shift = true});
  field.event(event::Paste{.awaited = 1});
  SUBCASE("typed since") {
    field.type("four");
  }
  SUBCASE("left alone") {}
  const bool was_typed = field.text.ends_with("four");
  field.event(event::Arrival{1, event::Paste{"three"}});
  CHECK(field.text == (was_typed ? "one threefour" : "one three"));
}

TEST_CASE("a long hint takes the rows that its field has") {
  const auto height = [](int rows) {
    Typed field("", rows > 1);
    field.edit.rows = rows;
    field.edit.hint = Text("Tell people a little more about your event. Markdown, new lines and links work.");
    field.frame();
    return field.harness.texts().front().rect.height();
  };
  CHECK(height(4) >= 2 * height(1));
}

TEST_CASE("a long text whose field gets the keyboard back stays where its cursor is") {
  std::string text;
  for (int line = 0; line < 50; ++line) text += std::to_string(line) + "\n";
  const Id field = Id::of("field");
  Harness harness{{400, 300}};
  float top = 0;
  const auto frames = [&] {
    harness.frames(4, [&](Context& ctx) {
      CentralPanel{.frame = Frame{}}.show(ctx, [&](Ui& ui) {
        const ScrollArea room{.id = Id::of("room"), .max_size = {300, 100}, .animated = false};
        room.show(ui, [&](Ui& ui) {
          top = TextEdit{.text = text, .name = "Text"sv, .id = field, .multiline = true}.show(ui).rect.min.y;
        });
      });
    });
  };
  harness.ctx().request_focus(field);
  frames();
  harness.key(Key::End, CTRL);
  frames();
  const float before = top;
  CHECK(before < -100);
  harness.ctx().surrender_focus(field);
  frames();
  harness.ctx().request_focus(field);
  frames();
  CHECK(top == before);
}

}
