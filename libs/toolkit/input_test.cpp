#include <doctest/doctest.h>

#include "toolkit/input.h"
#include "toolkit/memory.h"

namespace toolkit::testing {

namespace {

// memory_test.cpp also has a type of this name in an unnamed namespace: the store must keep them apart.
struct Popout {
  double opened_at = 0;
};

Event press(Key key, Modifiers modifiers = {}) {
  return event::KeyPress{.key = key, .pressed = true, .modifiers = modifiers};
}

constexpr Modifiers CTRL{.ctrl = true, .command = true};

}

void store_a_popout_of_another_file(Store& store, Id id) {
  store.set(id, Popout{4.5});
}

TEST_CASE("a consumed key is gone for whoever asks later") {
  InputState input;
  input.events = {press(Key::Escape), press(Key::A), press(Key::Escape, {.shift = true}),
                  event::KeyPress{.key = Key::Escape, .pressed = false}};
  CHECK(input.key_pressed(Key::Escape));
  CHECK(input.count_and_consume(Key::Escape) == 2);
  CHECK_FALSE(input.key_pressed(Key::Escape));
  CHECK(input.events.size() == 2);
}

TEST_CASE("Ctrl must be asked for, Shift and Alt need not") {
  struct Case {
    Modifiers pressed, wanted;
    bool taken;
  };
  const Case cases[] = {
      {{}, {}, true},     {{.shift = true}, {}, true}, {{.alt = true}, {}, true},    {CTRL, {}, false},
      {CTRL, CTRL, true}, {{}, CTRL, false},           {{}, {.shift = true}, false},
  };
  for (const auto& [pressed, wanted, taken] : cases) {
    InputState input;
    input.events = {press(Key::Enter, pressed)};
    CHECK(input.consume(Key::Enter, wanted) == taken);
  }
}

TEST_CASE("keys are found by what the window library calls them") {
  CHECK(key_from_name("a") == Key::A);
  CHECK(key_from_name("Z") == Key::Z);
  CHECK(key_from_name("0") == Key::Num0);
  CHECK(key_from_name("?") == Key::Questionmark);
  CHECK(key_from_name("F35") == Key::F35);
  for (const char* unknown : {"", "F0", "F36", "F1x", "é", "Shift"}) CHECK_FALSE(key_from_name(unknown));
}

TEST_CASE("taking a frame's input leaves what holds on") {
  RawInput raw{.events = {press(Key::A)}, .hovered_files = {{.name = "a.png"}}, .modifiers = CTRL, .focused = true};
  raw.screen_rect = Rect::from_size({}, {10, 10});
  const RawInput taken = raw.take();
  CHECK(taken.events.size() == 1);
  CHECK(taken.screen_rect);
  CHECK(raw.events.empty());
  CHECK_FALSE(raw.screen_rect);
  CHECK(raw.hovered_files.size() == 1);
  CHECK(raw.modifiers.ctrl);
  CHECK(raw.focused);
}

}
