/*
 * Draws small windows in a test harness and checks the accessibility tree that comes of them. The
 * fixture runs a body for several frames and keeps the last tree, which the cases then read as one
 * string of nested names or node by node. The harness lives as long as the fixture, so a case can
 * draw, press a key or let time pass, and draw again to see what changed. Keys and time show in
 * the tree only after another draw, since nothing else replaces it.
 */
#include <algorithm>
#include <ostream>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "shellglue/accessible_tree.h"
#include "toolkit/containers.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "toolkit/rows.h"
#include "toolkit/testing.h"
#include "toolkit/widgets.h"

using namespace std::string_view_literals;

namespace shellglue {
namespace {

using namespace toolkit;
using screen_reader::Node, screen_reader::Role, screen_reader::Tree;

struct Heard {
  toolkit::testing::Harness screen{{400, 300}};
  Tree tree;

  // Set before the first frame, so that no frame is drawn without a listener.
  Heard() { set_listener(screen.ctx(), true); }

  // The body runs again in each of three frames, so that what one frame leaves in the context can
  // reach the next. Whatever the body changes outside itself must bear this repetition.
  void draw(FunctionRef<void(Ui&)> body) {
    for (int frame = 0; frame < 3; ++frame) {
      const FrameOutput& output = screen.frame([&](Context& ctx) { CentralPanel{}.show(ctx, body); });
      // The title becomes the name of node 0, which is why the expected outlines begin with
      // "Window".
      tree = accessible_tree(screen.ctx(), output.platform, {.title = "Window"});
    }
  }

  // Parents with their children in brackets.
  std::string outline(uint32_t parent = 0) const {
    // Children are found by their parent's index and stand in the order of the nodes. A node
    // without children gives its bare name, so Window with a child a that has a child b reads
    // "Window(a(b))", and an unnamed node with a child b reads "(b)".
    std::string all = tree.nodes[parent].name, inside;
    // Starts at 1, as node 0 is the root and must not be taken for a child, or the recursion might
    // not end.
    for (uint32_t place = 1; place < tree.nodes.size(); ++place)
      if (tree.nodes[place].parent == parent) inside += (inside.empty() ? "" : " ") + outline(place);
    return inside.empty() ? all : all + "(" + inside + ")";
  }
  const Node& node(std::string_view name) const {
    // If several nodes share a name, the first one counts. The reference points into the tree and
    // is dead after the next draw().
    const auto found = std::ranges::find(tree.nodes, name, &Node::name);
    // REQUIRE ends the case here, so the end iterator is never dereferenced.
    REQUIRE(found != tree.nodes.end());
    return *found;
  }
};

}

TEST_CASE_FIXTURE(Heard, "accessible tree: a slider tells its value, its ends and its step") {
  float volume = 3;
  draw([&](Ui& ui) { Slider{volume, 0, 10}.show(ui).describe(WidgetNode::Slider, "Volume"); });
  // The slider is given no step; the 0.5 is what it tells by itself for 0 to 10.
  CHECK(node("Volume").range == screen_reader::Range{3, 0, 10, 0.5});
}

TEST_CASE_FIXTURE(Heard, "accessible tree: it reads like the window, and a control's texts are its name") {
  draw([](Ui& ui) {
    ui.column([](Ui& ui) {
      // Needs a name to live until the end of the lambda; what is drawn below becomes its
      // children.
      const Landmark rail(ui, "Servers");
      // "second" is added first but stands further right. The outline has "first second", so
      // places on the screen count, not the order of calls.
      ui.with_layout(Layout::row_from_right(), [](Ui& ui) {
        ui.button("second");
        ui.button("first");
      });
      ui.painter().text({10, 200}, LEFT_TOP, "painted", FontSpec{14}, {255, 255, 255, 255});
      // A lone character from Unicode's private use area has no words to read, and the outline
      // must not contain it.
      ui.painter().text({10, 220}, LEFT_TOP, "\uE001", FontSpec{14}, {255, 255, 255, 255});
    });
    ui.column([](Ui& ui) {
      // The label "hello" is already part of this name and isn't told again, while the painted
      // "12:30" is new and is appended after ". ". The button stays a node of its own.
      const Group row(ui, WidgetNode::ListItem, "ana: hello");
      ui.label("hello");
      ui.painter().text({10, 240}, LEFT_TOP, "12:30", FontSpec{14}, {255, 255, 255, 255});
      ui.button("Reply");
    });
  });
  CHECK(outline() == "Window(Servers(first second painted) ana: hello. 12:30(Reply))");
  CHECK(node("Servers").role == Role::Landmark);
  CHECK(node("first").is_focusable);
  CHECK(node("first").is_clickable);
}

TEST_CASE_FIXTURE(Heard,
                  "accessible tree: a dialog without a focused control has the focus, and its rows are no menu") {
  const auto dialog = [&](Ui& ui) {
    ui.button("below");
    Area{.id = Id::of("question"), .order = Order::Foreground}.show(ui.ctx(), [](Ui& ui) {
      trap_focus(ui.ctx(), ui.layer());
      name_layer(ui, WidgetDetails::Dialog, "Really?");
      ui.button("Yes");
    });
  };
  draw(dialog);
  CHECK(outline() == "Window(below Really?(Yes))");
  CHECK(node("Really?").role == Role::Dialog);
  CHECK(node("Really?").is_focused);
  // A node's id is the toolkit's id of the control, so it can be turned back into one. "below"
  // lies outside the layer that traps the focus.
  CHECK_FALSE(is_in_reach(screen.ctx(), Id{node("below").id}));
  screen.key(Key::Tab);
  draw(dialog);
  CHECK(node("Yes").is_focused);
  CHECK_FALSE(node("Really?").is_focused);
}

TEST_CASE_FIXTURE(Heard,
                  "accessible tree: a button that waits for its answer doesn't lead back to its dialog's title") {
  bool is_sending = false;
  const auto dialog = [&](Ui& ui) {
    name_layer(ui, WidgetDetails::Dialog, "Create Channel");
    // When sending starts, the button that has the focus is no longer drawn, so the focus has lost
    // its control.
    is_sending ? ui.label("Creating") : ui.button("Create");
  };
  const auto show = [&] {
    draw([&](Ui& ui) { Area{.id = Id::of("form"), .order = Order::Foreground}.show(ui.ctx(), dialog); });
  };
  show();
  screen.key(Key::Tab);
  show();
  is_sending = true;
  // Nine frames without advance(): the dialog must not take the focus merely because frames go by.
  for (int i = 0; i < 3; ++i) show();
  CHECK_FALSE(node("Create Channel").is_focused);
  screen.advance(2);
  show();
  CHECK(node("Create Channel").is_focused);
}

TEST_CASE_FIXTURE(Heard,
                  "accessible tree: texts of a dialog that follow each other are one, or readers skip the short") {
  draw([](Ui& ui) {
    Area{.id = Id::of("events"), .order = Order::Foreground}.show(ui.ctx(), [](Ui& ui) {
      // With an empty name, the dialog is called by its first text, "Events", which also stays a
      // child.
      name_layer(ui, WidgetDetails::Dialog, "");
      ui.label("Events");
      ui.row([](Ui& ui) {
        ui.label("Starts at");
        ui.label("noon");
      });
      ui.label("Market morning");
      ui.button("Interested");
      ui.label("Bake along");
    });
  });
  // Nodes are parted by a mere space, so the ". " shows what was joined: "Market morning"
  // continues the text before it, "Events" stays alone, and the button keeps "Bake along" apart.
  CHECK(outline() == "Window(Events(Events Starts at noon. Market morning Interested Bake along))");
}

TEST_CASE_FIXTURE(Heard, "accessible tree: a select box is called by its caption, which isn't told again beside it") {
  draw([](Ui& ui) {
    ui.label("Stickers");
    // The caption takes the place of the button's own name, "Always", which moves to the front of
    // the description. The labels with the same words vanish from the outline.
    name_next(ui, "Stickers", "While you look");
    ui.button("Always").describe(WidgetNode::Select, "Always");
    ui.label("While you look");
    // Without name_next() the select box keeps its own name.
    ui.button("Never").describe(WidgetNode::Select, "Never");
  });
  CHECK(outline() == "Window(Stickers Never)");
  CHECK(node("Stickers").description == "Always. While you look");
}

TEST_CASE_FIXTURE(Heard,
                  "accessible tree: the words before a field name it, and a button tells them, but none elsewhere") {
  std::string code;
  draw([&](Ui& ui) {
    TextEdit{.text = code, .name = "Invite Link"sv, .hint = "your-server"}.show(ui);
    // Unlike the select box, a button keeps its name and gets these words as its description.
    name_next(ui, "Sous Chef");
    ui.button("Remove");
    ui.column([](Ui& ui) {
      const Group page(ui, WidgetNode::Group, "Page");
      // No control follows in this group, and the words must not wait for "Close" outside it.
      name_next(ui, "Only words");
    });
    ui.button("Close");
  });
  CHECK(node("Invite Link").description == "your-server");
  CHECK(node("Remove").description == "Sous Chef");
  CHECK(node("Close").description == "");
}

TEST_CASE_FIXTURE(Heard, "accessible tree: what is written in a control is told with it, once, and also when chosen") {
  draw([](Ui& ui) {
    // Paints a text inside the control's rectangle besides describing it, so that the tree has to
    // choose between what is written and what is described.
    const auto button = [&](const char* name, const char* value, const char* written) {
      const Response response = ui.allocate({100, 20}, Sense::clicks());
      ui.painter().text(response.rect.center(), CENTER, written, FontSpec{14}, {255, 255, 255, 255});
      return response.describe(WidgetNode::Button, name, value);
    };
    button("Pending", "", "3");
    // "3 mentions" already contains the written "3", so it isn't added.
    button("general", "3 mentions", "3");
    // The written text is the name in capitals, cut short, so it adds nothing; the value "on" is
    // told as "Selected".
    button("Workshop", "on", "WORKSH…");
    speak_choice(ui.ctx(), button("recipes", "", "Kitchen Table"), "recipes");
  });
  screen.advance(1);
  CHECK(node("Pending").description == "3");
  CHECK(node("general").description == "3 mentions");
  CHECK(node("Workshop").description == "Selected");
  CHECK(node("recipes").description == "Kitchen Table");
}

TEST_CASE_FIXTURE(Heard, "accessible tree: nobody is told what lies behind a cover, nor words that aren't painted") {
  draw([](Ui& ui) {
    Label{.text = Text("the gardener"), .paint = false}.place(ui);
    // Covers what is drawn until the lambda ends, both the label and the painted text.
    const Unseen unseen(ui);
    ui.label("the butler");
    ui.painter().text({10, 240}, LEFT_TOP, "the cook", FontSpec{14}, {255, 255, 255, 255});
  });
  CHECK(outline() == "Window");
}

TEST_CASE_FIXTURE(Heard, "accessible tree: a notice is told with its buttons, a tooltip beside it isn't") {
  draw([](Ui& ui) {
    Area{.id = Id::of("notices"), .order = Order::Tooltip}.show(ui.ctx(), [](Ui& ui) {
      const Response notice = Frame{}.show(ui, [](Ui& ui) {
        ui.label("You were removed.");
        ui.button("Copy Text");
      });
      notice.describe(WidgetNode::Notice, "You were removed.");
    });
    Area{.id = Id::of("tip"), .order = Order::Tooltip}.show(ui.ctx(), [](Ui& ui) { ui.label("Help"); });
  });
  CHECK(node("Copy Text").role == Role::Button);
  // The window, the notice and its button. That leaves no node for "Help", nor for the label that
  // repeats the notice.
  CHECK(tree.nodes.size() == 3);
}

TEST_CASE_FIXTURE(Heard, "accessible tree: a field tells its rows and caret, a password only its length") {
  // The line break alone makes two rows. The narrow width below must wrap the first part as well,
  // hence at least three.
  std::string story = "one two three four five six\nend", secret = "hunter2";
  const Id field = Id::of("story");
  screen.ctx().request_focus(field);
  draw([&](Ui& ui) {
    TextEdit{.text = story, .name = "Story"sv, .id = field, .multiline = true, .width = 90}.show(ui);
    TextEdit{.text = secret, .name = "Password"sv, .password = true}.show(ui);
  });
  const auto& text = *node("Story").text;
  CHECK(text.content == story);
  CHECK(text.caret == story.size());
  REQUIRE(text.lines.size() >= 3);
  CHECK(text.lines.front().begin == 0);
  CHECK(text.lines.back().end == story.size());
  // The last row begins after the line break, at 28 of 31 bytes.
  CHECK(story.substr(text.lines.back().begin) == "end");
  const auto& letters = text.lines.front().letters;
  // The first row begins at 0 and is plain ASCII, so its end is also its number of letters.
  REQUIRE(letters.size() == text.lines.front().end);
  CHECK(letters.front().left >= text.lines.front().box.x);
  CHECK(letters[1].left > letters[0].left);
  CHECK(node("Password").role == Role::Password);
  CHECK(node("Password").text->content == "•••••••");
}

TEST_CASE_FIXTURE(Heard, "accessible tree: a list tells how many rows it has, drawn or not, and which one is open") {
  draw([](Ui& ui) {
    // Two rows are drawn, but the length given here is what the name and each row's total tell.
    // The current row is matched by the id that the loop gives it.
    Rows members(ui, {.id = Id::of("members"), .name = "Members", .current = Id::of("ben"), .length = 240});
    for (const char* name : {"ana", "ben"})
      ui.interact(ui.allocate({100, 20}).rect, Id::of(name), Sense::clicks()).describe(WidgetNode::Button, name);
  });
  CHECK(outline() == "Window(Members, 240(ana ben))");
  CHECK(node("ben").description == "Selected");
  // Places count from 1.
  CHECK(node("ben").place == 2);
  CHECK(node("ben").of == 240);
}

TEST_CASE_FIXTURE(Heard, "accessible tree: a dialog that goes on to its next step says the new title") {
  // Captured by reference, so changing them between draws changes the same dialog.
  const char *title = "Where?", *next = "Next";
  const auto assistant = [&](Ui& ui) {
    Area{.id = Id::of("assistant"), .order = Order::Foreground}.show(ui.ctx(), [&](Ui& ui) {
      name_layer(ui, WidgetDetails::Dialog, "");
      ui.label(title);
      // The button's id depends on its text: while it stays "Next" the same control keeps the
      // focus, and "Done" is another control.
      ui.scope(Id::of(std::string_view(next)), [&](Ui& ui) {
        ui.button(next).request_focus();
      });  // otherwise the dialog has the focus, and readers say its new name
    });
  };
  draw(assistant);
  CHECK(outline() == "Window(Where?(Where? Next))");
  title = "When?";
  draw(assistant);
  // The focus stays on "Next", so the new title also comes as a text inside an unnamed node.
  CHECK(outline() == "Window(When?(When? Next) (When?))");

  // If another control gets the focus, readers say the title by themselves, as for a new dialog.
  const uint64_t before = node("When?").id;
  title = "Who?";
  next = "Done";
  draw(assistant);
  // The extra text is still the old one: "Who?" isn't added to it, as the dialog has a new id
  // instead.
  CHECK(outline() == "Window(Who?(Who? Done) (When?))");
  CHECK(node("Who?").id != before);
}

TEST_CASE_FIXTURE(Heard, "accessible tree: what is spoken is there for a moment, and the menu key opens a menu") {
  bool opened = false;
  // Collects over all frames of a draw(), as the click may show in just one of them.
  const auto page = [&](Ui& ui) { opened |= ui.button("Friend").secondary_clicked(); };
  speak(screen.ctx(), "ben: hello");
  draw(page);
  CHECK(node("ben: hello").role == Role::Notice);
  screen.advance(5);
  draw(page);
  CHECK(outline() == "Window(Friend)");
  // The button must have the focus, and a frame must have seen that, before the menu key is
  // pressed.
  screen.key(Key::Tab);
  draw(page);
  screen.key(Key::F10, {.shift = true});
  draw(page);
  CHECK(opened);
}

}
