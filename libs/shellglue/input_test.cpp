#include <chrono>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <thread>

#include <SDL.h>
#include <X11/keysym.h>
#include <doctest/doctest.h>
#include <signal.h>
#include <unistd.h>

#include "base/files.h"
#include "imaging/decode.h"
#include "platform/capture/testing/daemon.h"
#include "platform/capture/testing/x_server.h"
#include "platform/clipboard.h"
#include "shellglue/input.h"
#include "shellglue/keys.h"
#include "shellglue/window_commands.h"
#include "toolkit/containers.h"
#include "toolkit/ui.h"

using namespace toolkit;
using capture::testing::Daemon, capture::testing::XServer;

namespace {

// A window without a screen.
struct Fixture {
  explicit Fixture(const char* driver = "dummy") {
    setenv("SDL_VIDEODRIVER", driver, 1);
    SDL_Init(SDL_INIT_VIDEO);
    window = SDL_CreateWindow("", 0, 0, 800, 600, SDL_WINDOW_RESIZABLE);
    input.emplace(Context{}, window, 4096);
  }
  ~Fixture() {
    SDL_DestroyWindow(window);
    SDL_Quit();
  }

  void key(SDL_Scancode code, uint16_t held, bool pressed = true, bool is_repeat = false) {
    SDL_Event event{};
    event.type = pressed ? SDL_KEYDOWN : SDL_KEYUP;
    event.key.repeat = is_repeat;
    event.key.keysym = {code, SDL_GetKeyFromScancode(code), held, 0};
    input->translate_window_event(event);
  }
  void text(const char* text) {
    SDL_Event event{};
    event.type = SDL_TEXTINPUT;
    std::strcpy(event.text.text, text);
    input->translate_window_event(event);
  }
  void composing(const char* text) {
    SDL_Event event{};
    event.type = SDL_TEXTEDITING;
    std::strcpy(event.edit.text, text);
    input->translate_window_event(event);
  }
  // The events of the next frame that gets any: what a click or key did is drawn first.
  std::vector<Event> next() {
    std::vector<Event> events = input->take_input().events;
    return events.empty() && input->has_more_input() ? next() : events;
  }
  // The kinds of these events, with the text of text events.
  std::string seen() {
    std::string names;
    for (const Event& event : next()) {
      if (const auto* text = std::get_if<event::Text>(&event)) names += "text:" + text->text;
      if (const auto* paste = std::get_if<event::Paste>(&event)) names += "paste:" + paste->text;
      if (const auto* late = std::get_if<event::Arrival>(&event)) names += "late:" + late->content.value().text;
      if (const auto* pre = std::get_if<event::ImePreedit>(&event)) names += "pre:" + pre->text;
      if (const auto* commit = std::get_if<event::ImeCommit>(&event)) names += "commit:" + commit->text;
      if (std::holds_alternative<event::Copy>(event)) names += "copy";
      if (std::holds_alternative<event::Cut>(event)) names += "cut";
      if (std::holds_alternative<event::ImeEnabled>(event)) names += "open";
      if (std::holds_alternative<event::ImeDisabled>(event)) names += "close";
      if (std::holds_alternative<event::KeyPress>(event)) names += "key";
      names += ' ';
    }
    return names;
  }

  SDL_Window* window = nullptr;
  std::optional<shellglue::WindowInputState> input;
};

// xclip takes over the clipboard only a moment after it has started.
void await_clipboard(auto holds) {
  for (int i = 0; i < 1000 && !holds(clipboard::read().value()); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  INFO("xclip has copied nothing. Is it installed?");
  REQUIRE(holds(clipboard::read().value()));
}

}

TEST_CASE_FIXTURE(Fixture, "window input: text comes from keys that write, not from shortcuts") {
  struct {
    SDL_Scancode code;
    uint16_t held;
    const char* text;
    const char* seen;
  } cases[]{
      {SDL_SCANCODE_A, 0, "a", "key text:a "},        {SDL_SCANCODE_W, KMOD_LCTRL, "w", "key "},
      {SDL_SCANCODE_A, KMOD_LALT, "a", "key "},       {SDL_SCANCODE_F5, 0, "\xEF\x9C\xA8", "key "},  // U+F728
      {SDL_SCANCODE_DELETE, 0, "\x7F", "key "},       {SDL_SCANCODE_X, KMOD_LCTRL, "", "cut "},
      {SDL_SCANCODE_DELETE, KMOD_RSHIFT, "", "cut "}, {SDL_SCANCODE_INSERT, KMOD_LCTRL, "", "copy "},
      {SDL_SCANCODE_LSHIFT, KMOD_LSHIFT, "", ""},
  };
  for (const auto& [code, held, text, expected] : cases) {
    key(code, held);
    this->text(text);
    CHECK(seen() == expected);
  }
}

TEST_CASE_FIXTURE(Fixture, "window input: without X11, keys go by the layout's letters, and an AltGr writes") {
  const auto press = [this](SDL_Scancode code, char letter, uint16_t held) {
    SDL_Event event{.type = SDL_KEYDOWN};
    event.key.keysym = {code, letter, held, 0};
    input->translate_window_event(event);
  };
  press(SDL_SCANCODE_Y, 'z', KMOD_LCTRL);  // German
  CHECK(std::get<event::KeyPress>(next().at(0)).key == Key::Z);
  press(SDL_SCANCODE_Q, 'a', KMOD_LCTRL);  // French
  CHECK(std::get<event::KeyPress>(next().at(0)).key == Key::A);

  press(SDL_SCANCODE_APPLICATION, 0, 0);
  const auto menu = std::get<event::KeyPress>(next().at(0));
  CHECK(menu.key == Key::F10);
  CHECK(menu.modifiers.shift);

  press(SDL_SCANCODE_Q, 'q', KMOD_RALT);
  text("@");
  CHECK(seen() + seen() == "key text:@ ");  // the first one might have been a shortcut
  press(SDL_SCANCODE_MINUS, 'q', KMOD_RALT | KMOD_LSHIFT);
  text("\u1E9E");
  CHECK(seen() == "key text:\u1E9E ");
  press(SDL_SCANCODE_A, 'a', KMOD_RALT);  // American
  text("a");
  CHECK(seen() == "key ");
}

TEST_CASE_FIXTURE(Fixture, "window input: pasted lines end with \\n, an empty clipboard an empty text") {
  SDL_SetClipboardText("a\r\nb\r");
  key(SDL_SCANCODE_V, KMOD_LCTRL);
  CHECK(seen() == "paste:a\nb\r ");
  SDL_SetClipboardText("caf\xE9");  // not UTF-8
  key(SDL_SCANCODE_V, KMOD_LCTRL);
  CHECK(seen() == "paste:caf\uFFFD ");
  SDL_SetClipboardText("");
  key(SDL_SCANCODE_INSERT, KMOD_LSHIFT);
  CHECK(seen() == "paste: ");
}

TEST_CASE(
    "window input: what is typed after a paste waits for the clipboard, but not for a program that takes its time") {
  const XServer screen;
  const Daemon owner("xclip -quiet -selection clipboard /proc/sys/kernel/ostype");
  Fixture window("x11");
  const auto next = [&] {
    for (int i = 0; i < 500; ++i) {
      SDL_PumpEvents();  // the X server asks us for our own text
      if (const std::string seen = window.seen(); !seen.empty()) return seen;
      std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return std::string("nothing");
  };
  // On a busy machine the text may come late.
  const auto pastes = [&](std::string_view words) {
    window.key(SDL_SCANCODE_V, KMOD_LCTRL);
    window.key(SDL_SCANCODE_A, 0);
    CHECK(window.seen() == "");
    CHECK_FALSE(window.input->has_more_input());
    std::string seen = next();
    while (!seen.contains(words) && !seen.contains("nothing")) seen += next();
    while (!seen.contains("key ") && !seen.contains("nothing")) seen += next();
    return !seen.contains("nothing");
  };
  await_clipboard([](const auto& read) { return !read.text.empty(); });
  CHECK(pastes("Linux\n "));

  owner.signal(SIGSTOP);
  window.key(SDL_SCANCODE_V, KMOD_LCTRL);
  window.key(SDL_SCANCODE_A, 0);
  CHECK(next() == "paste: ");
  CHECK(next() == "key ");
  owner.signal(SIGCONT);
  CHECK(next() == "late:Linux\n ");

  SDL_SetClipboardText("ours, söme");
  CHECK(pastes("ours, söme "));
}

TEST_CASE("window input: a picture that is offered as BMP alone is pasted as PNG") {
  const XServer screen;
  const auto file = std::filesystem::temp_directory_path() / ("talverno-" + std::to_string(getpid()) + ".bmp");
  std::string bitmap(14 + 40 + 4, '\0');  // one red pixel of 24 bits
  for (const auto& [at, value] : {std::pair(0, 'B'),
                                  {1, 'M'},
                                  {10, '\x36'},
                                  {14, '\x28'},
                                  {18, '\1'},
                                  {22, '\1'},
                                  {26, '\1'},
                                  {28, '\x18'},
                                  {56, '\xFF'}})
    bitmap[size_t(at)] = value;
  REQUIRE(files::replace(file, bitmap));
  const Daemon owner("xclip -quiet -selection clipboard -t image/bmp " + file.string());
  await_clipboard([](const auto& read) { return !read.picture.empty(); });
  std::filesystem::remove(file);

  Fixture window("x11");
  window.key(SDL_SCANCODE_V, KMOD_LCTRL);
  std::vector<FileInput> files;
  for (int i = 0; i < 500 && files.empty(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    for (const Event& event : window.next()) {
      if (const auto* paste = std::get_if<event::Paste>(&event)) files = paste->files;
      if (const auto* late = std::get_if<event::Arrival>(&event)) files = late->content.value().files;
    }
  }
  REQUIRE(files.size() == 1);
  CHECK(files[0].name == "image.png");
  CHECK(imaging::decode(*files[0].bytes)->rgba == std::vector<uint8_t>{255, 0, 0, 255});
}

TEST_CASE_FIXTURE(Fixture, "window input: a paste in the same go as a copy takes what was copied") {
  SDL_SetClipboardText("old");
  key(SDL_SCANCODE_C, KMOD_LCTRL);
  key(SDL_SCANCODE_V, KMOD_LCTRL);
  CHECK(seen() == "copy ");
  SDL_SetClipboardText("new");
  CHECK(seen() == "paste:new ");
}

TEST_CASE_FIXTURE(Fixture, "window input: a composition opens, changes, is committed") {
  composing("n");
  composing("に");
  text("二");
  CHECK(seen() == "open pre:n pre:に commit:二 close ");
  composing("x");
  composing("");
  text("y");
  CHECK(seen() == "open pre:x pre: close text:y ");
}

TEST_CASE_FIXTURE(Fixture, "window input: the pointer in points, gone when it leaves") {
  input->set_scale(2);
  SDL_Event event{};
  event.type = SDL_MOUSEMOTION;
  event.motion = {.type = SDL_MOUSEMOTION, .x = 100, .y = 50};
  input->translate_window_event(event);
  const RawInput raw = input->take_input();
  CHECK(std::get<event::PointerMoved>(raw.events.at(0)).pos == Vec2{50, 25});
  CHECK(raw.screen_rect == Rect{{0, 0}, {400, 300}});
  CHECK(raw.max_texture_side == 4096);
  CHECK_FALSE(input->take_input().max_texture_side);
}

TEST_CASE_FIXTURE(Fixture, "window input: what is typed before a click is taken in before it, and after it after") {
  const auto click = [&] {
    SDL_Event event{};
    event.type = SDL_MOUSEBUTTONDOWN;
    event.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_LEFT, .x = 10, .y = 10};
    input->translate_window_event(event);
  };
  text("a");
  click();
  text("b");
  CHECK(seen() == "text:a  ");  // and the pointer's way to the click
  CHECK(input->has_more_input());
  seen();
  CHECK(seen() == "text:b ");
  CHECK_FALSE(input->has_more_input());
}

TEST_CASE_FIXTURE(Fixture, "window input: a click is answered where it was made, though the pointer has gone on") {
  SDL_Event event{};
  event.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_RIGHT, .state = SDL_PRESSED, .x = 10, .y = 10};
  input->translate_window_event(event);
  event.button.type = SDL_MOUSEBUTTONUP;
  event.button.state = SDL_RELEASED;
  input->translate_window_event(event);
  event.motion = {.type = SDL_MOUSEMOTION, .x = 300, .y = 200};
  input->translate_window_event(event);
  const auto last_place = [this] {
    Vec2 place;
    for (const Event& event : next()) {
      if (const auto* moved = std::get_if<event::PointerMoved>(&event)) place = moved->pos;
      if (const auto* press = std::get_if<event::PointerPress>(&event)) place = press->pos;
    }
    return place;
  };
  CHECK(last_place() == Vec2{10, 10});
  CHECK(input->has_more_input());
  CHECK(last_place() == Vec2{300, 200});
}

TEST_CASE_FIXTURE(Fixture,
                  "window input: after a stall each Enter, Tab and shortcut still follows what was typed before it") {
  const auto write = [&](std::string_view letters) {
    for (const char letter : letters) {
      key(SDL_SCANCODE_A, 0);
      text(std::string(1, letter).c_str());
      key(SDL_SCANCODE_A, 0, false);
    }
  };
  const auto frames = [&] {
    std::vector<std::string> frames;
    do {
      std::string& frame = frames.emplace_back();
      for (const Event& event : input->take_input().events) {
        const auto* press = std::get_if<event::KeyPress>(&event);
        if (const auto* text = std::get_if<event::Text>(&event)) frame += text->text;
        if (press && press->pressed && press->key != Key::A) frame += press->key == Key::Enter ? "⏎" : "!";
      }
    } while (input->has_more_input());
    return frames;
  };
  write("one");
  key(SDL_SCANCODE_RETURN, 0);
  key(SDL_SCANCODE_RETURN, 0, false);
  key(SDL_SCANCODE_K, KMOD_LCTRL);
  write("@be");
  key(SDL_SCANCODE_TAB, 0);
  write("yo");
  key(SDL_SCANCODE_RETURN, 0);
  CHECK(frames() == std::vector<std::string>{"one", "⏎", "", "!", "", "@be", "!", "", "yo", "⏎"});
  input->take_input();
  for (const bool is_repeat : {false, true, true}) key(SDL_SCANCODE_DOWN, 0, true, is_repeat);
  CHECK(frames() == std::vector<std::string>{"!!!"});
  key(SDL_SCANCODE_SPACE, 0);  // presses a button, and a search opens
  text(" ");
  write("so");
  CHECK(frames() == std::vector<std::string>{"", "! ", "", "so"});

  key(SDL_SCANCODE_RETURN, 0);
  key(SDL_SCANCODE_RETURN, KMOD_LSHIFT, false);
  CHECK_FALSE(input->take_input().modifiers.shift);
  CHECK(input->take_input().modifiers.shift);
}

TEST_CASE_FIXTURE(Fixture,
                  "window input: behind a press whose target has gone the words stay, and Enter does nothing") {
  Context ctx;
  input.emplace(ctx, window, 4096);
  const auto draw = [&](RawInput raw, bool has_button) {
    raw.time = raw.time.value_or(0);
    ctx.run_frame(std::move(raw), [&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        if (has_button) ui.interact({{}, {100, 100}}, Id::of("button"), Sense::clicks());
      });
    });
  };
  for (const bool has_gone : {true, false}) {
    CAPTURE(has_gone);
    draw({}, true);
    SDL_Event click{};
    click.button = {.type = SDL_MOUSEBUTTONDOWN, .button = SDL_BUTTON_LEFT, .state = SDL_PRESSED, .x = 10, .y = 10};
    input->translate_window_event(click);
    click.button.type = SDL_MOUSEBUTTONUP;
    input->translate_window_event(click);
    text("hello");
    key(SDL_SCANCODE_RETURN, 0);
    if (has_gone) draw({}, false);
    std::string written;
    do {
      RawInput raw = input->take_input();
      for (const Event& event : raw.events) {
        if (const auto* text = std::get_if<event::Text>(&event)) written += text->text;
        if (std::holds_alternative<event::KeyPress>(event)) written += "⏎";
      }
      draw(std::move(raw), !has_gone);
    } while (input->has_more_input());
    CHECK(written == (has_gone ? "hello" : "hello⏎"));
  }
}

TEST_CASE_FIXTURE(Fixture, "window commands: sizes in points, absurd ones survived") {
  input->set_scale(2);
  const auto size = [this] {
    int width = 0, height = 0;
    SDL_GetWindowSize(window, &width, &height);
    return std::pair(width, height);
  };
  shellglue::apply_viewport_command(*input, window, {.kind = WindowCommand::InnerSize, .vec = {0.2f, 300}});
  CHECK(size() == std::pair(1, 600));
  shellglue::apply_viewport_command(*input, window, {.kind = WindowCommand::InnerSize, .vec = {16'000, NAN}});
  CHECK(size().first == 32'000);
  shellglue::apply_viewport_command(*input, window, {.kind = WindowCommand::StartDrag});
  shellglue::apply_viewport_command(*input, window, {.kind = WindowCommand::MinInnerSize, .vec = {INFINITY, 5}});
}

TEST_CASE("keys: by what they mean in the layout") {
  struct {
    uint64_t keysym;
    std::optional<Key> key;
  } cases[]{
      {XK_a, Key::A},
      {XK_A, Key::A},
      {XK_slash, Key::Slash},
      {XK_question, Key::Questionmark},
      {XK_KP_5, Key::Num5},
      {XK_KP_Up, Key::ArrowUp},
      {XK_F24, Key::F24},
      {XK_Cyrillic_ef, std::nullopt},
      {XK_dead_acute, std::nullopt},
      {XK_ISO_Left_Tab, Key::Tab},
      {XK_Control_L, std::nullopt},
  };
  for (const auto& [keysym, key] : cases) CHECK_MESSAGE(shellglue::translate_key(keysym) == key, keysym);
}
