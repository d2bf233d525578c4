#include "toolkit/input.h"

#include <charconv>
#include <utility>

namespace toolkit {

namespace {

struct KeyName {
  std::string_view name;
  Key key;
};

constexpr KeyName KEY_NAMES[] = {
    {"ArrowDown", Key::ArrowDown},
    {"ArrowLeft", Key::ArrowLeft},
    {"ArrowRight", Key::ArrowRight},
    {"ArrowUp", Key::ArrowUp},
    {"Escape", Key::Escape},
    {"Tab", Key::Tab},
    {"Backspace", Key::Backspace},
    {"Enter", Key::Enter},
    {"Space", Key::Space},
    {" ", Key::Space},
    {"Insert", Key::Insert},
    {"Delete", Key::Delete},
    {"Home", Key::Home},
    {"End", Key::End},
    {"PageUp", Key::PageUp},
    {"PageDown", Key::PageDown},
    {"Copy", Key::Copy},
    {"Cut", Key::Cut},
    {"Paste", Key::Paste},
    {",", Key::Comma},
    {"\\", Key::Backslash},
    {"/", Key::Slash},
    {"?", Key::Questionmark},
    {"[", Key::OpenBracket},
    {"]", Key::CloseBracket},
    {"`", Key::Backtick},
    {"-", Key::Minus},
    {".", Key::Period},
    {"+", Key::Plus},
    {"=", Key::Equals},
    {";", Key::Semicolon},
    {"'", Key::Quote},
};

bool held(const Modifiers& modifiers) {
  return modifiers.ctrl || modifiers.command || modifiers.mac_command;
}

// Shift and Alt only matter if `wanted` has them.
bool match(const Modifiers& pressed, const Modifiers& wanted) {
  return held(pressed) == held(wanted) && (pressed.shift || !wanted.shift) && (pressed.alt || !wanted.alt);
}

template <class Matches> bool any(const std::vector<PointerEvent>& events, PointerEvent::Kind kind, Matches matches) {
  return std::ranges::any_of(events, [&](const PointerEvent& event) { return event.kind == kind && matches(event); });
}

bool always(const PointerEvent&) {
  return true;
}

}

std::optional<Key> key_from_name(std::string_view name) {
  if (name.size() == 1) {
    const char c = name[0];
    if (c >= 'a' && c <= 'z') return Key(int(Key::A) + c - 'a');
    if (c >= 'A' && c <= 'Z') return Key(int(Key::A) + c - 'A');
    if (c >= '0' && c <= '9') return Key(int(Key::Num0) + c - '0');
  }
  for (const auto& [known, key] : KEY_NAMES)
    if (name == known) return key;

  int number = 0;
  if (name.starts_with('F')) std::from_chars(name.data() + 1, name.data() + name.size(), number);
  if (number >= 1 && number <= 35 && name == "F" + std::to_string(number)) return Key(int(Key::F1) + number - 1);
  return {};
}

bool Modifiers::any() const {
  return alt || ctrl || shift || mac_command || command;
}

RawInput RawInput::take() {
  return {
      .events = std::exchange(events, {}),
      .hovered_files = hovered_files,
      .modifiers = modifiers,
      .focused = focused,
      .system_dark = system_dark,
      .window = window,
      .screen_rect = std::exchange(screen_rect, {}),
      .time = time,
      .max_texture_side = std::exchange(max_texture_side, {}),
      .predicted_dt = predicted_dt,
  };
}

bool PointerState::any_down() const {
  return std::ranges::any_of(down, std::identity{});
}

bool PointerState::any_pressed() const {
  return any(events, PointerEvent::Pressed, always);
}

bool PointerState::any_released() const {
  return any(events, PointerEvent::Released, always);
}

bool PointerState::any_click() const {
  return any(events, PointerEvent::Released, [](auto& event) { return event.clicks > 0; });
}

bool PointerState::pressed(PointerButton button) const {
  return any(events, PointerEvent::Pressed, [=](auto& event) { return event.button == button; });
}

bool PointerState::clicked(PointerButton button) const {
  return any(events, PointerEvent::Released, [=](auto& event) { return event.button == button && event.clicks > 0; });
}

bool InputState::key_pressed(Key key) const {
  return std::ranges::any_of(events, [key](const Event& event) {
    const auto* press = std::get_if<event::KeyPress>(&event);
    return press && press->pressed && press->key == key;
  });
}

bool InputState::key_down(Key key) const {
  return keys_down.contains(key);
}

int InputState::count_and_consume(Key key, Modifiers modifiers) {
  return int(std::erase_if(events, [&](const Event& event) {
    const auto* press = std::get_if<event::KeyPress>(&event);
    return press && press->pressed && press->key == key && match(press->modifiers, modifiers);
  }));
}

}
