#include <doctest/doctest.h>

#include "toolkit/containers.h"
#include "toolkit/covering.h"
#include "toolkit/keyboard.h"
#include "toolkit/testing.h"
#include "toolkit/ui.h"
#include "toolkit/widgets.h"

using namespace std::string_view_literals;

namespace toolkit::testing {

namespace {

constexpr Id NAME = Id::of("name"), SAVE = Id::of("save"), CANCEL = Id::of("cancel");

// Three buttons in a column. Notes what the keyboard did to them.
struct Form {
  void frame() {
    harness.frame([&](Context& ctx) {
      heard += ctx.input().key_pressed(watched);
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        if (before_widgets) before_widgets(ctx);
        float y = 0;
        for (const Id id : {NAME, SAVE, CANCEL}) {
          if (id == hidden) continue;
          const Response response = ui.interact(Rect::from_size({0, y}, {100, 20}), id, Sense::clicks());
          if (id == to_be_seen) response.must_be_seen();
          clicked[id] += response.clicked();
          gained[id] += response.gained_focus();
          lost[id] += response.lost_focus();
          y += 30;
        }
      });
    });
  }
  void key(Key key, Modifiers modifiers = {}) {
    harness.key(key, modifiers);
    frame();
  }
  std::optional<Id> focused() { return harness.ctx().focused(); }

  Harness harness;
  std::function<void(Context&)> before_widgets;
  Id hidden, to_be_seen;
  Key watched = Key::Enter;
  int heard = 0;  // presses of that key
  std::map<Id, int> clicked, gained, lost;
};

}

TEST_CASE("Tab walks through the widgets in the order of their making") {
  Form form;
  form.frame();
  for (const Id id : {NAME, SAVE, CANCEL, NAME}) {
    form.key(Key::Tab);
    CHECK(form.focused() == id);
  }
  form.key(Key::Tab, {.shift = true});
  CHECK(form.focused() == CANCEL);

  form.before_widgets = [](Context& ctx) { ctx.input().consume(Key::Tab); };
  form.key(Key::Tab);
  CHECK(form.focused() == CANCEL);
}

TEST_CASE("a form that goes gives the focus back, unless the user has gone on to another view") {
  for (const bool goes_on : {false, true}) {
    Form form;
    form.frame();
    form.key(Key::Tab);
    form.harness.ctx().request_focus(CANCEL);  // as if a form opened there
    form.frame();
    if (goes_on) keep_focus_from_returning(form.harness.ctx());
    form.hidden = CANCEL;
    for (int i = 0; i < 4; ++i) form.frame();
    CHECK(form.focused() == (goes_on ? std::nullopt : std::optional(NAME)));
  }
}

TEST_CASE("a field that appears behind a dialog doesn't take the keyboard from it, and has it afterwards") {
  Harness harness;
  bool is_behind = false, has_dialog = true;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      if (!is_behind) return;
      const Response field = ui.interact({{}, {100, 20}}, NAME, Sense::clicks());
      if (has_dialog && !ctx.last_response(NAME)) field.request_focus();
    });
    if (!has_dialog) return;
    Area{.id = Id::of("dialog"), .order = Order::Foreground, .pos = Vec2{500, 500}}.show(ctx, [](Ui& ui) {
      trap_focus(ui.ctx(), ui.layer());
      ui.interact({{500, 500}, {600, 520}}, SAVE, Sense::clicks());
    });
  };
  harness.frames(2, draw);
  harness.ctx().request_focus(SAVE);
  harness.frames(2, draw);
  is_behind = true;
  harness.frames(3, draw);
  CHECK(harness.ctx().focused() == SAVE);
  has_dialog = false;
  harness.frames(3, draw);
  CHECK(harness.ctx().focused() == NAME);
}

TEST_CASE("what a press opens in front gives the keyboard back to the one from which the press took it") {
  Harness harness;
  bool has_menu = false;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [](Ui& ui) { ui.interact({{}, {100, 20}}, NAME, Sense::clicks()); });
    if (!has_menu) return;
    Area{.id = Id::of("menu"), .order = Order::Foreground, .pos = Vec2{500, 500}}.show(ctx, [](Ui& ui) {
      trap_focus(ui.ctx(), ui.layer());
      ui.allocate({100, 20}, Sense::clicks());
    });
  };
  harness.frames(2, draw);
  harness.ctx().request_focus(NAME);
  harness.frames(2, draw);
  harness.move({400, 300});
  harness.press();
  harness.release();
  harness.frames(2, draw);
  for (const bool opens : {true, false}) {
    has_menu = opens;
    harness.frames(3, draw);
    CHECK(harness.ctx().focused() == (opens ? std::nullopt : std::optional(NAME)));
  }
}

TEST_CASE("Tab comes to the middle of a window before the panels at its right and bottom") {
  Harness harness;
  const auto draw = [](Context& ctx) {
    const auto button = [](Ui& ui, const char* name) { ui.button(name); };
    Panel{.side = Panel::Left, .id = Id::of("channels")}.show(ctx, [&](Ui& ui) { button(ui, "channel"); });
    Panel{.side = Panel::Right, .id = Id::of("found")}.show(ctx, [&](Ui& ui) { button(ui, "results"); });
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      Panel{.side = Panel::Top, .id = Id::of("head")}.show(ui, [&](Ui& ui) { button(ui, "title"); });
      Panel{.side = Panel::Right, .id = Id::of("side")}.show(ui, [&](Ui& ui) { button(ui, "members"); });
      Panel{.side = Panel::Top, .id = Id::of("call")}.show(ui, [&](Ui& ui) { button(ui, "answer"); });
      Panel{.side = Panel::Bottom, .id = Id::of("foot")}.show(ui, [&](Ui& ui) { button(ui, "composer"); });
      CentralPanel{}.show(ui, [&](Ui& ui) {
        Panel{.side = Panel::Bottom, .id = Id::of("bar")}.show(ui, [&](Ui& ui) { button(ui, "new"); });
        CentralPanel{}.show(ui, [&](Ui& ui) { button(ui, "messages"); });
      });
      button(ui, "end");
    });
  };
  harness.frames(2, draw);
  for (const char* expected :
       {"channel", "title", "answer", "messages", "new", "composer", "members", "end", "results", "channel"}) {
    harness.key(Key::Tab);
    harness.frames(2, draw);
    CHECK(harness.find(*harness.ctx().focused())->label == expected);
  }
}

TEST_CASE("Tab goes through a line from left to right, also where it was laid out or placed from the right") {
  Harness harness;
  const auto draw = [](Context& ctx) {
    CentralPanel{}.show(ctx, [](Ui& ui) {
      ui.with_layout(Layout::row_from_right(), [](Ui& ui) {
        ui.button("members");
        ui.scope([](Ui& ui) {
          ui.button("pins");
          ui.button("bell");
        });
        const Rect field = ui.allocate({60, 20}, Sense::clicks()).describe(WidgetNode::Button, "search").rect;
        ui.child({.rect = field, .layout = Layout::row()}, [](Ui& ui) { ui.button("clear"); });
        ui.with_layout(Layout::row(), [](Ui& ui) {
          ui.button("title");
          ui.button("topic");
        });
      });
      ui.button("end");
      const auto place = [&](const char* name, float left) {
        const Rect rect = Rect::from_size({left, 200}, {40, 20});
        ui.interact(rect, Id::of(name), Sense::clicks()).describe(WidgetNode::Button, name);
      };
      place("close", 100);
      place("restore", 56);
      place("minimise", 12);
    });
  };
  harness.frames(2, draw);
  for (const char* expected :
       {"title", "topic", "search", "clear", "bell", "pins", "members", "end", "minimise", "restore", "close"}) {
    harness.key(Key::Tab);
    harness.frames(2, draw);
    CHECK(harness.find(*harness.ctx().focused())->label == expected);
  }
}

TEST_CASE("where the focused widget vanished, Tab goes on") {
  for (const bool backwards : {false, true}) {
    Form form;
    form.frame();
    form.harness.ctx().request_focus(SAVE);
    form.frame();
    form.hidden = SAVE;
    for (int i = 0; i < 4; ++i) form.frame();
    CHECK_FALSE(form.focused());
    form.key(Key::Tab, {.shift = backwards});
    CHECK(form.focused() == (backwards ? NAME : CANCEL));
  }
}

TEST_CASE("after a press Tab goes on from there") {
  struct Case {
    Vec2 pressed;
    bool backwards;
    Id focused;
  };
  for (const auto& [pressed, backwards, focused] : {Case{{400, 55}, false, CANCEL},
                                                    {{400, 55}, true, SAVE},
                                                    {{50, 40}, false, CANCEL},  // on a button
                                                    {{400, 300}, false, NAME}}) {
    INFO(pressed.y);
    Form form;
    form.frame();
    form.harness.move(pressed);
    form.harness.press();
    form.harness.release();
    form.frame();
    form.key(Key::Tab, {.shift = backwards});
    CHECK(form.focused() == focused);
  }
}

TEST_CASE("where a dialog shows another step, Tab begins at its top") {
  Harness harness;
  std::vector<const char*> buttons{"gaming", "school", "skip"};
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [](Ui& ui) { ui.button("behind"); });
    Area{.id = Id::of("assistant"), .order = Order::Foreground}.show(ctx, [&](Ui& ui) {
      trap_focus(ctx, ui.layer());
      for (const char* name : buttons)
        ui.interact(ui.allocate({50, 20}).rect, Id::of(name), Sense::clicks()).describe(WidgetNode::Button, name);
    });
  };
  harness.frames(2, draw);
  harness.ctx().request_focus(Id::of("school"));
  harness.frames(2, draw);
  buttons = {"friends", "community", "back"};
  harness.frames(4, draw);
  harness.key(Key::Tab);
  harness.frames(2, draw);
  CHECK(harness.ctx().focused() == Id::of("friends"));
}

TEST_CASE("Space and Enter click the focused button once, and nobody else sees them") {
  Form form;
  form.harness.ctx().request_focus(SAVE);
  form.frame();
  form.key(Key::Enter);
  form.frame();
  CHECK(form.clicked[SAVE] == 1);
  CHECK_FALSE(form.harness.ctx().input().key_pressed(Key::Enter));
  form.key(Key::Space);
  CHECK(form.clicked[SAVE] == 2);
  form.harness.event(event::Activate{CANCEL});
  form.frame();
  CHECK(form.clicked[CANCEL] == 1);
}

TEST_CASE("a sentence that nobody takes presses no button with its blanks and its Enter") {
  Form form;
  form.harness.ctx().request_focus(SAVE);
  form.frame();
  const auto press_space = [&] {
    form.harness.event(event::KeyPress{.key = Key::Space, .pressed = true});
    form.harness.event(event::Text{" "});
    form.harness.event(event::KeyPress{.key = Key::Space, .pressed = false});
    form.frame();
  };
  form.harness.type("to");
  form.frame();
  press_space();
  form.key(Key::Enter);
  CHECK(form.clicked[SAVE] == 0);
  form.key(Key::Enter);
  CHECK(form.clicked[SAVE] == 1);
  form.harness.type("to");
  form.frame();
  for (const Modifiers held : {Modifiers{}, Modifiers{.shift = true}}) form.key(Key::Tab, held);
  press_space();
  CHECK(form.clicked[SAVE] == 2);
}

TEST_CASE("repeats of a key end with its focus, those of Enter also with the front layer, and Escape has none") {
  struct Case {
    const char* name;
    Key key;
    int counted;  // how many of the press and its two repeats count
    void (*meanwhile)(Form&);
  };
  const auto open_dialog = [](Form& form) {
    form.before_widgets = [](Context& ctx) {
      Area{.id = Id::of("dialog"), .order = Order::Foreground, .pos = Vec2{500, 500}}.show(
          ctx, [](Ui& ui) { ui.allocate({10, 10}); });
    };
  };
  const Case cases[] = {
      {"nothing has changed", Key::Enter, 3, [](Form&) {}},
      {"another field has the keyboard", Key::Enter, 1, [](Form& form) { form.harness.ctx().request_focus(CANCEL); }},
      {"its field is gone", Key::Enter, 1, [](Form& form) { form.hidden = NAME; }},
      {"a dialog has opened", Key::Enter, 1, open_dialog},
      {"one Escape closes one thing", Key::Escape, 1, [](Form&) {}},
      {"a list of names has opened", Key::Backspace, 3, open_dialog},
      {"another field would lose its text", Key::Backspace, 1,
       [](Form& form) { form.harness.ctx().request_focus(CANCEL); }},
      {"a walk goes on", Key::ArrowDown, 3, [](Form& form) { form.harness.ctx().request_focus(CANCEL); }},
  };
  for (const Case& each : cases) {
    INFO(std::string(each.name));
    Form form;
    form.harness.ctx().request_focus(NAME);
    form.frame();
    form.watched = each.key;
    const auto hold = [&] {
      form.harness.event(event::KeyPress{.key = each.key, .pressed = true});
      form.frame();
    };
    hold();
    each.meanwhile(form);
    form.frame();
    hold();
    hold();
    CHECK(form.heard == each.counted);
  }
}

TEST_CASE("Enter and Escape pressed twice answer nothing that came after the first press and wasn't there to see") {
  struct Case {
    const char* name;
    Key key;
    int counted;
    void (*meanwhile)(Form&);
    double seconds = 0.2;  // between that and the next press
    void (*just_before)(Form&) = [](Form&) {};
  };
  const auto go_on = [](Form& form) { form.harness.ctx().request_focus(CANCEL); };
  const auto open_list = [](Form& form) {
    form.before_widgets = [](Context& ctx) {
      Area{.id = Id::of("list"), .order = Order::Foreground, .pos = Vec2{500, 500}}.show(
          ctx, [](Ui& ui) { ui.allocate({10, 10}); });
    };
  };
  const Case cases[] = {
      {"nothing has changed", Key::Enter, 2, [](Form&) {}},
      {"a list beside its field has changed", Key::Enter, 2, open_list},
      {"another field has the keyboard", Key::Enter, 1, go_on},
      {"its field is gone", Key::Enter, 1, [](Form& form) { form.hidden = NAME; }},
      {"its field was missing for a frame", Key::Enter, 2,
       [](Form& form) {
         form.hidden = NAME;
         form.frame();
         form.hidden = {};
       }},
      {"a dialog has closed by itself after a while", Key::Enter, 1,
       [](Form& form) {
         form.harness.advance(3);
         form.frame();
         form.harness.ctx().request_focus(CANCEL);
       }},
      {"the other field was there to see", Key::Enter, 2, go_on, 0.6},
      {"it asks a question in its own place", Key::Enter, 1, [](Form& form) { form.to_be_seen = NAME; }},
      {"it had to be seen before it was pressed, and needn't any more", Key::Enter, 2,
       [](Form& form) { form.to_be_seen = {}; }, 0.2,
       [](Form& form) {
         form.to_be_seen = NAME;
         form.frame();
         form.harness.advance(1);
       }},
      {"the first press was meant for it, too", Key::Enter, 2, [](Form&) {}, 0.1, go_on},
      {"something was typed there", Key::Enter, 2,
       [](Form& form) {
         form.harness.ctx().request_focus(CANCEL);
         form.harness.type("k");
       }},
      {"Tab led there", Key::Enter, 2, [](Form& form) { form.harness.key(Key::Tab); }},
      {"Space, which also writes", Key::Space, 1,
       [](Form& form) {
         form.harness.type(" ");
         form.harness.ctx().request_focus(CANCEL);
       }},
      {"something else lies in front", Key::Escape, 1, open_list},
      {"the same lies in front", Key::Escape, 2, go_on},
      {"what lies in front was there to see", Key::Escape, 2, open_list, 0.6},
      {"what it closed had only just opened", Key::Escape, 1, [](Form& form) { form.before_widgets = {}; }, 0.1,
       open_list},
      {"only a notice has come", Key::Escape, 2,
       [](Form& form) {
         form.before_widgets = [](Context& ctx) {
           Area{.id = Id::of("notice"), .order = Order::Tooltip}.show(ctx, [](Ui& ui) { ui.allocate({10, 10}); });
         };
       }},
  };
  for (const Case& each : cases) {
    INFO(std::string(each.name));
    Form form;
    form.watched = each.key;
    form.harness.ctx().request_focus(NAME);
    form.frame();
    form.harness.advance(1);
    each.just_before(form);
    form.frame();
    form.harness.advance(0.2);
    const auto press = [&] {
      for (const bool down : {true, false}) form.harness.event(event::KeyPress{.key = each.key, .pressed = down});
      form.frame();
    };
    press();
    each.meanwhile(form);
    form.frame();
    form.frame();
    form.harness.advance(each.seconds);
    press();
    CHECK(form.heard == each.counted);
  }
}

TEST_CASE("Enter does nothing in a text that has changed by itself, until its user pauses") {
  Harness harness;
  std::string text;
  bool changes = true;
  int sent = 0;
  const auto draw = [&](Context& ctx) {
    if (std::exchange(changes, false)) hold_enter(ctx);
    sent += ctx.input().consume(Key::Enter);
    CentralPanel{}.show(ctx, [&](Ui& ui) { TextEdit{.text = text, .name = "Text"sv, .id = NAME}.show(ui); });
  };
  harness.ctx().request_focus(NAME);
  harness.key(Key::Enter);  // in the same frame
  harness.frame(draw);
  for (const double pause : {0.3, 0.3, 0.6}) {
    CHECK(sent == 0);
    harness.type("k");
    harness.frame(draw);
    harness.advance(pause);
    harness.event(event::KeyPress{.key = Key::Enter, .pressed = true});
    harness.event(event::KeyPress{.key = Key::Enter, .pressed = false});
    harness.frame(draw);
  }
  CHECK(sent == 1);
}

TEST_CASE("a key that comes up by another name, since Shift was let go first, is held no longer") {
  Form form;
  form.watched = Key::Questionmark;
  for (const Id field : {NAME, CANCEL}) {
    form.harness.ctx().request_focus(field);
    form.frame();
    form.harness.event(event::KeyPress{.key = Key::Questionmark, .physical = Key::Slash, .pressed = true});
    form.frame();
    form.harness.event(event::KeyPress{.key = Key::Slash, .physical = Key::Slash, .pressed = false});
    form.frame();
  }
  CHECK(form.heard == 2);
}

TEST_CASE("a held Space that pressed a button writes nothing into the field that opened") {
  Harness harness;
  std::string text;
  const Id field = Id::of("field");
  bool is_open = false;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      is_open |= ui.interact({{}, {100, 20}}, NAME, Sense::clicks()).clicked();
      if (!is_open) return;
      const bool is_new = !ctx.last_response(field);
      const Response response = TextEdit{.text = text, .name = "Text"sv, .id = field}.show(ui);
      if (is_new) response.request_focus();
    });
  };
  const auto press = [&](bool is_repeat) {
    harness.event(event::KeyPress{.key = Key::Space, .pressed = true, .repeat = is_repeat});
    harness.event(event::Text{" "});
    harness.frames(2, draw);
  };
  harness.frames(2, draw);
  harness.ctx().request_focus(NAME);
  for (const bool is_repeat : {false, true, true, true}) press(is_repeat);
  REQUIRE(harness.ctx().has_focus(field));
  CHECK(text.empty());
  harness.event(event::KeyPress{.key = Key::Space, .pressed = false});
  harness.advance(1);
  for (const bool is_repeat : {false, true}) press(is_repeat);
  CHECK(text == "  ");
}

TEST_CASE("what is typed where nobody writes goes to the page's main text field") {
  struct Case {
    const char* name;
    Id focused;
    std::vector<Event> events;
    const char* text;
    Rect part = Rect::everything();
    bool has_menu = false;
    std::string before{};
  };
  const event::KeyPress backspace{.key = Key::Backspace, .pressed = true};
  const event::KeyPress a{.key = Key::A, .pressed = true};
  const Case cases[] = {
      {"letters on a button", NAME, {event::Text{"a"}, event::Text{" "}}, "a "},
      {"nothing has the keyboard", {}, {event::Text{"a"}}, "a"},
      {"something pasted", NAME, {event::Paste{"soup"}}, "soup"},
      {"a word that is being composed", NAME, {event::ImePreedit{"ni"}}, "ni"},
      {"a letter that is held", NAME, {a, event::Text{"a"}, a, event::Text{"a"}}, "aa"},
      {"Space presses the button", NAME, {event::Text{" "}}, ""},
      {"a button of its part", NAME, {event::Text{"a"}}, "a", {{}, {1280, 400}}},
      {"one of another part", CANCEL, {event::Text{"a"}}, "", {{}, {1280, 400}}},
      {"a menu is open", NAME, {event::Text{"a"}}, "", Rect::everything(), true},
      {"Backspace while nothing has the keyboard", {}, {backspace}, "sou", Rect::everything(), false, "soup"},
      {"Backspace on a button", NAME, {backspace}, "soup", Rect::everything(), false, "soup"},
  };
  for (const Case& each : cases) {
    INFO(std::string(each.name));
    Harness harness;
    std::string text = each.before;
    const auto draw = [&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        for (const Id id : {NAME, CANCEL}) {
          const float y = id == NAME ? 0 : 500;
          ui.interact(Rect::from_size({0, y}, {100, 20}), id, Sense::clicks());
        }
        take_words(ctx, SAVE, each.part);
        TextEdit{.text = text, .name = "Text"sv, .id = SAVE}.show(ui);
      });
      if (!each.has_menu) return;
      Area{.id = Id::of("menu"), .order = Order::Foreground, .pos = Vec2{500, 500}}.show(ctx, [](Ui& ui) {
        trap_focus(ui.ctx(), ui.layer());
        ui.allocate({100, 20}, Sense::clicks());
      });
    };
    harness.frames(2, draw);
    harness.ctx().request_focus(each.focused);
    harness.frames(2, draw);
    for (const Event& event : each.events) {
      harness.event(event);
      if (std::holds_alternative<event::KeyPress>(event)) continue;
      harness.frame(draw);
    }
    harness.frame(draw);
    CHECK(text == each.text);
  }
}

TEST_CASE("the rest of what one writes in a field that goes is for nobody, until one turns to something") {
  struct Scene {
    void frames(int count) {
      harness.frames(count, [this](Context& ctx) {
        if (is_sent) hold_words(ctx);
        if (ctx.has_focus(NAME)) ctx.input().consume(Key::Enter);  // like a message box, which stays in use
        CentralPanel{}.show(ctx, [&](Ui& ui) {
          if (is_open) TextEdit{.text = form, .name = "Form"sv, .id = NAME}.show(ui);
          take_words(ctx, SAVE);
          const Response page = TextEdit{.text = text, .name = "Text"sv, .id = SAVE}.show(ui);
          if (!ctx.focused()) page.request_focus();
        });
      });
    }
    void key(Key key, Modifiers held = {}) {
      harness.key(key, held);
      frames(1);
    }
    Harness harness;
    std::string form, text;
    bool is_open = true, is_sent = false;
  };
  struct Case {
    const char* name;
    const char* text;  // in the page's own field
    void (*before)(Scene&) = nullptr;
    void (*after)(Scene&) = nullptr;
  };
  const Case cases[] = {
      {"it goes by itself", ""},
      {"its user closes it", "cd", [](Scene& scene) { scene.key(Key::Enter); }},
      {"its user closes it, in the frame of their last letter", "cd",
       [](Scene& scene) {
         scene.key(Key::Backspace);
         scene.harness.type("b");
         scene.key(Key::Enter);
       }},
      {"it goes between two messages", "",
       [](Scene& scene) {
         scene.key(Key::Enter);
         keep_writing(scene.harness.ctx());
       }},
      {"it waits for its answer", "cd",
       [](Scene& scene) {
         scene.key(Key::Enter);
         scene.is_sent = true;
         scene.frames(5);
         scene.is_sent = false;
       }},
      {"Enter would press something", "", {}, [](Scene& scene) { scene.key(Key::Enter); }},
      {"Tab leads to the page's field", "cd", {}, [](Scene& scene) { scene.key(Key::Tab); }},
      {"a shortcut", "cd", {}, [](Scene& scene) { scene.key(Key::K, {.ctrl = true}); }},
      {"the window is used again", "cd", {}, [](Scene& scene) { scene.harness.event(event::WindowFocus{true}); }},
      {"a press beside it",
       "cd",
       {},
       [](Scene& scene) {
         scene.harness.move({600, 600});
         scene.harness.press();
         scene.harness.release();
       }},
  };
  for (const Case& each : cases) {
    INFO(std::string(each.name));
    Scene scene;
    scene.harness.ctx().request_focus(NAME);
    scene.frames(2);
    scene.harness.type("ab");
    scene.frames(2);
    if (each.before) each.before(scene);
    scene.is_open = false;
    scene.frames(3);
    if (each.after) each.after(scene);
    scene.frames(2);
    scene.harness.type("c");
    scene.frames(1);
    scene.harness.type("d");
    scene.frames(3);
    CHECK(scene.form == "ab");
    CHECK(scene.text == each.text);
  }
}

TEST_CASE("what is typed at once behind the Enter that closes a field goes on in the page's own") {
  for (const int frames_between : {0, 1, 2}) {
    CAPTURE(frames_between);
    Harness harness;
    std::string form, text;
    bool is_open = true;
    const auto draw = [&](Context& ctx) {
      if (is_open && ctx.has_focus(NAME) && ctx.input().consume(Key::Enter)) is_open = false;
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        if (is_open) TextEdit{.text = form, .name = "Form"sv, .id = NAME}.show(ui);
        take_words(ctx, SAVE);
        TextEdit{.text = text, .name = "Text"sv, .id = SAVE}.show(ui);
      });
    };
    harness.frames(1, draw);
    harness.ctx().request_focus(NAME);
    harness.frames(2, draw);
    harness.type("ab");
    harness.frames(2, draw);
    harness.key(Key::Enter);
    harness.frames(frames_between, draw);
    for (const char* letter : {"n", "e", "x", "t"}) {
      harness.type(letter);
      harness.frames(2, draw);
    }
    harness.frames(4, draw);
    CHECK(form == "ab");
    CHECK(text == "next");
  }
}

TEST_CASE("of a window and the panels behind it, the one that was used last has the keyboard") {
  Harness harness;
  bool is_open = false, has_switcher = false;
  Vec2 size{300, 300};
  std::string text;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      take_words(ctx, SAVE);
      TextEdit{.text = text, .name = "Text"sv, .id = SAVE}.show(ui);
    });
    Window{.id = Id::of(size.x), .title = "Log", .open = is_open, .size = size}.show(ctx, [](Ui& ui) {
      ui.interact(Rect::around(ui.ctx().screen_rect().center(), {100, 20}), NAME, Sense::clicks());
    });
    if (has_switcher)
      Area{.id = Id::of("switcher"), .order = Order::Foreground}.show(ctx, [&](Ui& ui) {
        trap_focus(ctx, ui.layer());
        ui.allocate({100, 20}, Sense::clicks());
      });
  };
  const auto click = [&](Vec2 at) {
    harness.move(at);
    harness.frames(30, draw);
    harness.press();
    harness.release();
    harness.frames(3, draw);
  };
  const auto typed = [&](std::string_view letters) {
    harness.type(letters);
    harness.key(Key::Enter);
    harness.frames(3, draw);
    return std::exchange(text, "");
  };
  const auto open = [&] {
    is_open = true;
    harness.frames(3, draw);
  };
  harness.frames(2, draw);
  harness.ctx().request_focus(SAVE);
  open();
  CHECK(typed("ab").empty());
  click({1200, 700});
  CHECK(typed("cd") == "cd");
  harness.key(Key::Escape);
  harness.frames(2, draw);
  CHECK(is_open);
  for (const Vec2 at : {Vec2{640, 400}, Vec2{550, 500}}) {  // on its button, and beside that
    click(at);
    CHECK(typed("ef").empty());
    CHECK(is_window_in_use(harness.ctx()));
  }
  harness.key(Key::Escape);
  harness.frames(3, draw);
  CHECK_FALSE(is_open);
  CHECK(typed("gh") == "gh");

  // A user who goes on to the panels by keys only closes a window that hides them.
  for (const bool hides : {false, true}) {
    if (hides) size = {1250, 780};
    open();
    harness.ctx().request_focus(NAME);
    harness.frames(3, draw);
    has_switcher = true;
    harness.frames(3, draw);
    want_panels(harness.ctx(), harness.ctx().frame_nr());
    has_switcher = false;
    harness.frames(3, draw);
    CHECK(is_open == !hides);
    CHECK(typed("ij") == "ij");
    is_open = false;
    harness.frames(3, draw);
  }
}

TEST_CASE("the focus goes on Escape, on a press outside, and with its widget") {
  Form form;
  const auto focus = [&] {
    form.harness.ctx().request_focus(NAME);
    form.frame();
    REQUIRE(form.focused() == NAME);
  };
  focus();
  form.key(Key::Escape);
  CHECK_FALSE(form.focused());
  form.key(Key::Tab);
  CHECK(form.focused() == SAVE);

  focus();
  form.harness.ctx().surrender_focus(NAME);  // as Enter does in a field of one line
  form.key(Key::Tab);
  CHECK(form.focused() == SAVE);

  focus();
  form.harness.move({10, 10});
  form.harness.press();
  form.harness.release();
  form.frame();
  CHECK(form.focused() == NAME);
  form.harness.move({400, 10});
  form.harness.press();
  form.frame();
  CHECK_FALSE(form.focused());

  form.harness.release();
  focus();
  form.hidden = NAME;
  form.frame();
  CHECK(form.focused() == NAME);
  form.frame();
  CHECK_FALSE(form.focused());
}

TEST_CASE("a widget hears exactly once that it gained or lost the focus, wherever it was decided") {
  Form form;
  form.frame();
  form.before_widgets = [&](Context& ctx) { ctx.request_focus(CANCEL); };
  form.frame();
  form.before_widgets = nullptr;
  CHECK(form.gained[CANCEL] == 1);
  form.key(Key::Tab);  // the focus changes at the end of the pass
  form.frame();
  form.frame();
  CHECK(form.gained[CANCEL] == 1);
  CHECK(form.lost[CANCEL] == 1);
  CHECK(form.gained[NAME] == 1);
  CHECK(form.lost[NAME] == 0);
}

TEST_CASE("Tab scrolls to a widget, and the focus ring is painted around it") {
  Harness harness;
  Rect button;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      ScrollArea{.max_size = {200, 100}, .animated = false}.show(ui, [&](Ui& ui) {
        ui.space(500);
        button = ui.allocate({100, 20}, Sense::clicks()).rect;
      });
    });
  };
  const auto rings = [&] {
    return std::ranges::count_if(harness.frame(draw).shapes, [&](const drawcore::ClipShape& each) {
      const auto* rect = std::get_if<drawcore::shape::RectangleSpec>(&each.shape.what);
      return rect && rect->line.width > 0 && rect->rect.contains(button.center()) && rect->rect.height() <= 20;
    });
  };
  harness.frames(2, draw);
  CHECK(rings() == 0);
  harness.key(Key::Tab);
  harness.frames(3, draw);
  CHECK(button.max.y < 120);
  CHECK(rings() == 1);
}

TEST_CASE("one popup is open at a time, and none when its owner is gone") {
  Harness harness;
  Context& ctx = harness.ctx();
  ctx.open_popup(NAME);
  ctx.open_popup(SAVE);
  CHECK_FALSE(ctx.popup_open(NAME));
  CHECK(ctx.popup_open(SAVE));
  ctx.toggle_popup(SAVE);
  CHECK_FALSE(ctx.any_popup_open());

  ctx.open_popup(SAVE);
  harness.frames(5, [](Context& ctx) { ctx.popup_open(SAVE); });
  CHECK(ctx.any_popup_open());
  harness.frames(5, [](Context&) {});
  CHECK_FALSE(ctx.any_popup_open());
}

}
