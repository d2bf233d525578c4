/*
 * Drives dialogs, menus, popouts and text fields with simulated keys, text and pointer moves, and
 * checks who has the focus and where the typed text ends up. Many tests share Window: its flags
 * say what is open, draw shows that and writes the widgets' answers back into the flags, and the
 * tests read them. Input takes effect in the frames that are drawn after it, so a test has to draw
 * some before it checks anything.
 */
#include <doctest/doctest.h>

#include "testing/client.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/menu.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/text_fields.h"

namespace ui {

namespace {

constexpr Id DRAFT = Id::of("draft");
// Two labels begin with "Light", so only a letter after the space can tell them apart.
constexpr Choice<int> COLOURS[] = {{1, "Red"}, {2, "Green"}, {3, "Blue"}, {4, "Light Red"}, {5, "Light Green"}};

// A message box that takes the focus whenever nothing else has it, with a dialog or a menu above it.
struct Window {
  testing::Client client;
  std::string draft;
  int colour = 2;
  bool dialog_open = false, menu_open = false, popout_open = false, asks_behind_dialogs = false;
  // Keeps the last answer after the dialog has closed, since draw then returns before it would be
  // set again.
  modal::Answer answer = modal::Open;
  std::optional<int> chosen;

  // Lets the draft take the focus before a test begins.
  Window() { frames(); }

  void draw(Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      text_field(ui, {.text = draft, .id = DRAFT, .label = only_heard("Draft")});
      // Usually the draft leaves the focus alone while a layer is open. With asks_behind_dialogs
      // it asks even then, and the dialog has to hold its own against it.
      if (!ctx.focused() && (asks_behind_dialogs || !open_layers::any(ctx))) ctx.request_focus(DRAFT);
      if (button(ui, "More").clicked()) menu_open = true;
    });
    // The menu comes before the check of dialog_open, so a dialog that it opens is drawn in the
    // same frame.
    if (menu_open) draw_menu(ctx);
    if (popout_open)
      popout_open = popout::show(ctx, {.id = "threads", .at = {400, 400}}, [](Ui& ui) {
        button(ui, "Create");
        button(ui, "Open");
      });
    if (!dialog_open) return;
    answer = modal::show(ctx, {.id = "paint", .title = "Paint", .confirm = "Apply", .enter_confirms = true},
                         [this](Ui& ui) { select_box(ui, Id::of("colour"), colour, COLOURS); });
    dialog_open = answer == modal::Open;
  }
  void draw_menu(Context& ctx) {
    // The empty item and the disabled one lie between Copy and Mute, so an arrow key has to pass
    // over both.
    const std::vector<menu::Item<int>> items{
        {.label = "Copy", .action = 1},
        {},
        {.label = "Paste", .enabled = false},
        {.label = "Mute", .children = {{.label = "For an hour", .action = 2}, {.label = "For a day", .action = 3}}}};
    const auto outcome = menu::show(ctx, {.id = "menu", .at = {100, 100}}, items);
    menu_open = outcome.open;
    chosen = outcome.chosen;
    // Set in each frame in which the menu is drawn, so an open menu without a choice also closes
    // the dialog. Tests open one or the other.
    dialog_open = chosen == 1;
  }
  void frames() {
    // Several frames, since a layer that opens or closes may need more than one until the focus
    // has settled.
    client.screen.frames(4, [this](Context& ctx) { draw(ctx); });
  }
  void press(std::initializer_list<Key> keys) {
    // Frames follow each key, so the next key meets the widgets as the last one left them.
    for (const Key key : keys) {
      client.screen.key(key);
      frames();
    }
  }
  void type(std::string_view text) {
    client.screen.type(text);
    frames();
  }
  // The label of the focused node. It is "nothing" both without a focus and when the screen finds
  // no node for the focused id.
  std::string focused() {
    const auto id = client.screen.ctx().focused();
    const WidgetNode* node = id ? client.screen.find(*id) : nullptr;
    return node ? node->label : "nothing";
  }
};

}

TEST_CASE("a dialog takes the keyboard, idles, and gives the keyboard back with what was typed meanwhile") {
  Window window;
  window.asks_behind_dialogs = true;
  window.type("a");
  window.dialog_open = true;
  window.type("re");
  window.type(" bx");
  window.press({Key::Backspace});
  // A delay of 0 would mean that the open dialog asks for frame after frame and never idles.
  CHECK(window.client.screen.frame([&](Context& ctx) { window.draw(ctx); }).redraw_after != 0);
  window.press({Key::Enter});
  CHECK(window.answer == modal::Open);  // that ended the words
  // The Tabs lead over the select box and Cancel to Apply.
  window.press({Key::Tab, Key::Tab, Key::Tab, Key::Enter});
  CHECK(window.answer == modal::Confirmed);
  window.type("c");
  // The draft gets what was typed during the dialog: "a", "re" and " bx" without the x that
  // Backspace took make "are b", and the last "c" follows once the dialog is gone.
  CHECK(window.draft == "are bc");
}

TEST_CASE("Tab stays inside a dialog, and Enter belongs to the control that has the focus") {
  Window window;
  window.dialog_open = true;
  window.frames();
  // The select box is known by its current choice, Green for 2. After Apply, Tab goes round to it
  // and not to the draft behind the dialog.
  for (const char* expected : {"Green", "Cancel", "Apply", "Green"}) {
    window.press({Key::Tab});
    CHECK(window.focused() == expected);
  }
  // The first Enter opens the list, Down goes from Green to Blue, and the second Enter chooses
  // Blue without confirming the dialog.
  window.press({Key::Enter, Key::ArrowDown, Key::Enter});
  CHECK(window.colour == 3);
  CHECK(window.focused() == "Blue");
  // Tab leads on to Cancel, whose own Enter dismisses the dialog although enter_confirms is set.
  window.press({Key::Tab, Key::Enter});
  CHECK(window.answer == modal::Dismissed);
}

TEST_CASE("who presses beside the fields of a dialog writes on in the one used last") {
  testing::Client client;
  std::string name = "attic", topic;
  const auto draw = [&](Context& ctx) {
    modal::show(ctx, {.id = "channel", .title = "New", .confirm = "Create"}, [&](Ui& ui) {
      text_field(ui, {.text = name, .id = Id::of("name"), .label = only_heard("Name"), .takes_focus = true});
      text_field(ui, {.text = topic, .id = Id::of("topic"), .label = only_heard("Topic")});
    });
  };
  client.screen.frames(4, draw);
  // A little to the left of the field and above it, where the press hits no field.
  client.screen.move(client.screen.ctx().last_response(Id::of("name"))->rect.min - Vec2{8, 20});
  client.screen.press();
  client.screen.release();
  client.screen.frames(2, draw);
  // The press took the focus away, so the keys below have to bring it back to the field.
  REQUIRE_FALSE(client.screen.ctx().focused());
  client.screen.key(Key::Backspace);
  client.screen.type("s");
  client.screen.frames(2, draw);
  // Backspace takes the c of "attic", and the s goes to the same place at the end.
  CHECK(name == "attis");
}

TEST_CASE("letters lead through an open list of choices") {
  // Letters are matched with the beginning of a label, so "r" finds Red and not Light Red. In "bx"
  // and "b " the second character fits no label, and the choice stays on Blue.
  for (const auto& [letters, chosen] : {std::pair{"r", 1}, {"Blu", 3}, {"bx", 3}, {"b ", 3}, {"light g", 5}}) {
    INFO(std::string(letters));
    Window window;
    window.dialog_open = true;
    window.frames();
    window.press({Key::Tab, Key::Enter});
    for (const char letter : std::string_view(letters)) {
      // The space bar gives a key press as well as a character. Within "light g" the press must
      // not choose Light Red before the g arrives.
      if (letter == ' ') window.press({Key::Space});
      window.type({&letter, 1});
    }
    window.press({Key::Enter});
    CHECK(window.colour == chosen);
  }
}

TEST_CASE("an Enter that is still held confirms no dialog") {
  Window window;
  const event::KeyPress held{.key = Key::Enter, .pressed = true};
  window.client.screen.event(held);
  window.dialog_open = true;
  window.frames();
  // No release came since the first press, which was sent before the dialog was drawn for the
  // first time.
  window.client.screen.event(held);
  window.frames();
  CHECK(window.dialog_open);
}

TEST_CASE("a menu and its submenus are walked by keyboard, wherever the pointer rests") {
  Window window;
  window.press({Key::Tab, Key::Enter});
  REQUIRE(window.menu_open);
  // The pointer stays on Copy for the rest of the test and must not pull the focus back there.
  window.client.screen.move(window.client.screen.find("Copy")->rect.center());
  window.frames();
  // Right and Enter both open the submenu of Mute at its first entry, and Left returns to Mute. Up
  // from the first entry goes round to the last.
  const std::pair<Key, const char*> steps[] = {
      {Key::ArrowDown, "Mute"},    {Key::ArrowRight, "For an hour"}, {Key::ArrowLeft, "Mute"},
      {Key::Enter, "For an hour"}, {Key::ArrowUp, "For a day"},
  };
  CHECK(window.focused() == "Copy");
  for (const auto& [key, expected] : steps) {
    window.press({key});
    CHECK(window.focused() == expected);
  }
  window.press({Key::Enter});
  CHECK(window.chosen == 3);
  CHECK(window.focused() == "More");
}

TEST_CASE("a menu rests while the pointer rests on one of its rows") {
  Window window;
  window.menu_open = true;
  window.frames();
  auto& screen = window.client.screen;
  for (const char* row : {"Copy", "Mute"}) {
    INFO(std::string(row));
    screen.move(screen.find(row)->rect.center());
    window.frames();
    // Time passes, so that whatever waits for a resting pointer has happened before the last frame
    // is checked.
    screen.advance(1);
    window.frames();
    CHECK(screen.frame([&](Context& ctx) { window.draw(ctx); }).redraw_after != 0);
  }
}

TEST_CASE("a dialog that a menu opened gives the focus back to the menu's button") {
  Window window;
  // Tab reaches More, the first Enter opens its menu, and the second chooses Copy, whose action 1
  // opens the dialog.
  window.press({Key::Tab, Key::Enter, Key::Enter});
  REQUIRE(window.dialog_open);
  window.press({Key::Escape});
  // The menu's row is gone by now, so the focus has to go back further, to the button that opened
  // the menu.
  CHECK(window.focused() == "More");
}

TEST_CASE("keys reach nothing behind a menu or popout, whatever has opened it") {
  // The flags are set directly, so no button or key has opened the layer.
  for (bool Window::* open : {&Window::menu_open, &Window::popout_open}) {
    Window window;
    window.type("soup");
    // Selects "so". A key that got through to the draft would replace or remove it.
    window.client.screen.ctx().data().set(DRAFT, TextEditState{CursorRange{0, 2}});
    window.frames();
    window.*open = true;
    window.frames();
    window.type("x");
    for (const Key key : {Key::Backspace, Key::Delete, Key::Home}) window.press({key});
    window.client.screen.paste("y");
    window.frames();
    CHECK(window.draft == "soup");
    window.press({Key::Escape});
    CHECK_FALSE(window.*open);
    window.type("t");
    // The selection has outlasted the menu or popout, so the t replaces "so" and leaves "tup".
    CHECK(window.draft == "tup");
  }
}

TEST_CASE("what is typed while a form waits for its answer goes on behind it, or in the form that was refused") {
  for (const bool is_refused : {false, true}) {
    CAPTURE(is_refused);
    testing::Client client;
    const base::Opening opening;
    std::string draft, name = "attic";
    bool is_open = true;
    const auto draw = [&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        text_field(ui, {.text = draft, .id = DRAFT, .label = only_heard("Draft"), .takes_focus = true});
      });
      if (!is_open) return;
      modal::show(ctx, {.id = "channel", .confirm = "Create", .opening = &opening}, [&](Ui& ui) {
        text_field(ui, {.text = name, .id = Id::of("name"), .label = only_heard("Name"), .takes_focus = true});
      });
    };
    client.screen.frames(4, draw);
    // From here on the form waits, and what is typed must be kept without changing its name field.
    opening.set_sending(true);
    client.screen.type("firts");
    client.screen.frames(2, draw);
    // Corrections count as well: "firts" loses two letters and gains "st", which makes "first".
    for (int i = 0; i < 2; ++i) client.screen.key(Key::Backspace);
    client.screen.type("st");
    client.screen.frames(2, draw);
    CHECK(name == "attic");
    opening.set_sending(false);
    // A refused form stays open, and one that was accepted is no longer drawn.
    is_open = is_refused;
    client.screen.frames(3, draw);
    // After a refusal the kept text is added to the name, "attic" plus "first". Otherwise it goes
    // to the draft behind the form.
    CHECK((is_refused ? name : draft) == (is_refused ? "atticfirst" : "first"));
  }
}

TEST_CASE("a form that was sent makes way, and takes no key after a refusal before its user turns to it") {
  for (const bool closes : {true, false}) {
    CAPTURE(closes);
    testing::Client client;
    const base::Opening opening;
    std::string draft, name = "attic";
    const modal::Dialog form{
        .id = "channel", .title = "New", .confirm = "Create", .opening = &opening, .closes_when_sent = closes};
    const auto draw = [&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        text_field(ui, {.text = draft, .id = DRAFT, .label = only_heard("Draft"), .takes_focus = true});
      });
      modal::show(ctx, form, [&](Ui& ui) {
        text_field(ui, {.text = name, .id = Id::of("name"), .label = only_heard("Name"), .takes_focus = true});
      });
    };
    const auto type = [&](std::string_view text) {
      for (const char letter : text) {
        // A frame for each letter, so that the text also arrives whole if the focus moves between
        // two letters.
        client.screen.type({&letter, 1});
        client.screen.frame(draw);
      }
      client.screen.frames(3, draw);
    };
    client.screen.frames(4, draw);
    opening.set_sending(true);
    // Without closes_when_sent the form makes way only when the user turns to the draft, here by a
    // click.
    if (!closes) client.screen.click("Draft", draw);
    type("so up");
    CHECK(draft == "so up");
    CHECK_FALSE(client.screen.painted("New"));
    opening.set_sending(false);
    type("!");
    // The refused form is shown again, but the draft keeps the keyboard and gets the "!".
    CHECK(client.screen.painted("New"));
    CHECK(draft == "so up!");
    // With Tab the user turns to the form, and only then do letters reach its name field.
    client.screen.key(Key::Tab);
    client.screen.frames(2, draw);
    type("s");
    CHECK(draft == "so up!");
    CHECK(name == "attics");
  }
}

TEST_CASE("Tab leads into an open popout and stays there, and closing it gives the keyboard back") {
  Window window;
  window.popout_open = true;
  window.frames();
  window.press({Key::Tab});
  CHECK(window.focused() == "Create");
  // One Tab to Open, and the next goes round to Create.
  window.press({Key::Tab, Key::Tab});
  CHECK(window.focused() == "Create");
  window.press({Key::Escape});
  CHECK_FALSE(window.popout_open);
  // The draft had the focus before the popout opened.
  CHECK(window.client.screen.ctx().has_focus(DRAFT));
}

TEST_CASE("a popout that a key opened has the keyboard at once, so that it is told, and gives it back") {
  Window window;
  // Moves the focus from the draft to More, which must have it again at the end.
  window.press({Key::Tab});
  window.popout_open = true;
  window.frames();
  // The focus has left More but isn't on one of the popout's buttons yet. The next Tab finds the
  // first of them.
  CHECK(window.focused() == "nothing");
  window.press({Key::Tab});
  CHECK(window.focused() == "Create");
  window.press({Key::Escape});
  CHECK(window.focused() == "More");
}

}
