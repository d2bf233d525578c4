#include "shellglue/input.h"

#include <cmath>
#include <string_view>

#include <SDL.h>
#include <xkbcommon/xkbcommon.h>

#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "shellglue/frame_events.h"
#include "shellglue/keys.h"
#include "shellglue/paste.h"
#include "shellglue/wayland_drag.h"
#include "shellglue/wayland_window.h"
#include "shellglue/x11_drag.h"
#include "shellglue/x11_window.h"
#include "toolkit/dropped.h"
#include "toolkit/hand.h"
#include "toolkit/keyboard.h"

namespace shellglue {
namespace {

using namespace toolkit;
using std::optional, std::string_view;

optional<PointerButton> button_of(uint8_t button) {
  switch (button) {
  case SDL_BUTTON_LEFT:
    return PointerButton::Primary;
  case SDL_BUTTON_RIGHT:
    return PointerButton::Secondary;
  case SDL_BUTTON_MIDDLE:
    return PointerButton::Middle;
  case SDL_BUTTON_X1:
    return PointerButton::Extra1;
  case SDL_BUTTON_X2:
    return PointerButton::Extra2;
  default:
    return {};
  }
}

// False for control and private-use characters, which some layouts send for keys without text. `text` is UTF-8.
bool is_printable(string_view text) {
  for (size_t i = 0; i < text.size(); ++i) {
    const auto byte = [&](size_t k) { return i + k < text.size() ? uint8_t(text[i + k]) : uint8_t(0); };
    if (byte(0) < 0x20 || byte(0) == 0x7F) return false;
    if (byte(0) == 0xEE || (byte(0) == 0xEF && byte(1) < 0xA4)) return false;                        // U+E000…F8FF
    if ((byte(0) == 0xF3 && byte(1) >= 0xB0) || (byte(0) == 0xF4 && byte(1) <= 0x8F)) return false;  // U+F0000…
  }
  return !text.empty();
}

bool is_cut(Key key, Modifiers held) {
  return key == Key::Cut || (held.command && key == Key::X) || (held.shift && key == Key::Delete);
}
bool is_copy(Key key, Modifiers held) {
  return key == Key::Copy || (held.command && key == Key::C) || (held.ctrl && key == Key::Insert);
}
bool is_paste(Key key, Modifiers held) {
  return key == Key::Paste || (held.command && key == Key::V) || (held.shift && key == Key::Insert);
}

Modifiers modifiers_of(uint16_t held, bool right_alt_writes) {
  const bool ctrl = held & KMOD_CTRL;
  return {.alt = (held & KMOD_LALT) || ((held & KMOD_RALT) && !right_alt_writes),
          .ctrl = ctrl,
          .shift = bool(held & KMOD_SHIFT),
          .command = ctrl};
}

}

WindowInputState::WindowInputState(Context ctx, SDL_Window* window, size_t max_texture_side)
    : ctx_(std::move(ctx)), window_(window) {
  input_.max_texture_side = max_texture_side;
  wayland::follow_pointer(window);
  wayland::follow_drags(window);
  if (input_method::spoken_to() != input_method::Daemon::None && x11::native_handle(window))
    method_.emplace([] {
      SDL_Event heard{.type = SDL_USEREVENT};
      SDL_PushEvent(&heard);
    });
  SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);  // SDL's own key events don't have the character of a shifted key
}

float WindowInputState::pixels_per_point() const {
  return units_per_point() * pixels_per_unit();
}

float WindowInputState::units_per_point() const {
  return ctx_.zoom() * window_scale_;
}

// Under Wayland, SDL uses units that the desktop scales.
float WindowInputState::pixels_per_unit() const {
  int width = 0, pixel_width = 0;
  SDL_GetWindowSize(window_, &width, nullptr);
  SDL_GL_GetDrawableSize(window_, &pixel_width, nullptr);
  return width > 0 && pixel_width > 0 ? float(pixel_width) / float(width) : 1;
}

EventOutcome WindowInputState::translate_window_event(const SDL_Event& event) {
  const auto of_pointer = [this] { return EventOutcome{true, ctx_.wants_pointer()}; };
  switch (event.type) {
  case SDL_SYSWMEVENT:
    return {.redraw = system_event(event)};
  case SDL_KEYDOWN:
  case SDL_KEYUP:
    key(event);
    return {true, ctx_.wants_keyboard() || event.key.keysym.sym == SDLK_TAB};
  case SDL_TEXTINPUT:
    text(event);
    return {true, ctx_.wants_keyboard()};
  case SDL_TEXTEDITING:
  case SDL_TEXTEDITING_EXT:
    composition(event);
    return {true, ctx_.wants_keyboard()};
  case SDL_MOUSEMOTION:
    if (event.motion.which == SDL_TOUCH_MOUSEID) return {};
    pointer_moved(float(event.motion.x), float(event.motion.y));
    return {true, ctx_.uses_pointer()};
  case SDL_MOUSEBUTTONDOWN:
  case SDL_MOUSEBUTTONUP:
    if (event.button.which == SDL_TOUCH_MOUSEID) return {};
    if (!pointer_) pointer_moved(float(event.button.x), float(event.button.y));
    if (const auto button = button_of(event.button.button)) pointer_button(*button, event.button.state == SDL_PRESSED);
    return of_pointer();
  case SDL_MOUSEWHEEL:
    if (!smooth_scroll_.repeats_last()) wheel({event.wheel.preciseX, event.wheel.preciseY});
    return of_pointer();
  case SDL_FINGERDOWN:
  case SDL_FINGERMOTION:
  case SDL_FINGERUP:
    touch(event);
    return {true, event.type == SDL_FINGERMOTION ? ctx_.uses_pointer() : ctx_.wants_pointer()};
  case SDL_MULTIGESTURE:
    if (event.mgesture.dDist != 0) order_.add(event::Zoom{std::exp(event.mgesture.dDist)});
    return of_pointer();
  case SDL_DROPFILE:
  case SDL_DROPTEXT:
  case SDL_DROPCOMPLETE:
    drop_.translate(event, now());
    return {true, false};
  case SDL_WINDOWEVENT:
    window_changed(event.window.event);
    return {true, false};
  case SDL_USEREVENT:
    wayland::bring_dropped();
    return {.redraw = hear_method()};
  default:
    return {};
  }
}

void WindowInputState::window_changed(uint8_t what) {
  if (what == SDL_WINDOWEVENT_FOCUS_GAINED || what == SDL_WINDOWEVENT_FOCUS_LOST) {
    input_.modifiers = modifiers_of(uint16_t(SDL_GetModState()), right_alt_writes_);
    input_.focused = what == SDL_WINDOWEVENT_FOCUS_GAINED;
    if (!input_.focused) {
      foreign_keys_.leave();
      leave_composition_behind();  // an input method that loses the focus drops its word
    }
    order_.add(event::WindowFocus{input_.focused});
    if (method_) method_->focus(input_.focused);
  }
  if (what == SDL_WINDOWEVENT_LEAVE) {
    pointer_.reset();
    cursor_.reset();
    order_.add(event::PointerGone{});
  }
}

void WindowInputState::key(const SDL_Event& event) {
  const bool pressed = event.type == SDL_KEYDOWN;
  const Modifiers held = input_.modifiers = modifiers_of(event.key.keysym.mod, right_alt_writes_);
  if (is_foreign_key_) return;
  const optional<Key> physical = key_at_place(event.key.keysym.scancode);
  const uint64_t keysym = std::exchange(keysym_, 0);
  last_key_ = {keysym ? 0 : event.key.keysym.sym, event.key.keysym.mod};
  // The menu key works like Shift+F10, unless the user has assigned it to something else. SDL has two names for it.
  const SDL_Scancode place = event.key.keysym.scancode;
  const bool is_menu = place == SDL_SCANCODE_APPLICATION || place == SDL_SCANCODE_MENU;
  if (is_menu && (!keysym || keysym == XKB_KEY_Menu))
    return press({Key::F10, Key::F10, pressed, event.key.repeat != 0, {.shift = true}}, EventOrder::Of::Key);
  const optional<Key> logical = translate_key(keysym ? keysym : uint64_t(last_key_.letter));
  const optional<Key> active = logical ? logical : physical;
  if (!active) return;
  press({*active, physical, pressed, event.key.repeat != 0, held}, EventOrder::Of::Key);
}

void WindowInputState::press(const event::KeyPress& key, EventOrder::Of source) {
  if (key.pressed && is_cut(key.key, key.modifiers))
    order_.add(event::Cut{}, source);
  else if (key.pressed && is_copy(key.key, key.modifiers))
    order_.add(event::Copy{}, source);
  else if (key.pressed && is_paste(key.key, key.modifiers))
    order_.add(event::Paste{}, source);  // only marks the place, see paste.h
  else
    order_.add(key, source);
}

void WindowInputState::paste() {
  order_.add(event::Paste{});
}

// Under Wayland, the text is the only way to distinguish AltGr from the right Alt of an American keyboard, which writes
// the plain letter.
void WindowInputState::learn_right_alt(string_view text) {
  constexpr uint16_t OTHERS = KMOD_LALT | KMOD_CTRL | KMOD_SHIFT;
  const auto [letter, held] = last_key_;
  if (!letter || !(held & KMOD_RALT) || (held & OTHERS)) return;
  std::string plain;
  text::append_utf8(plain, char32_t(letter));
  right_alt_writes_ = text::lower(text) != plain;
  input_.modifiers = modifiers_of(held, right_alt_writes_);
}

void WindowInputState::text(const SDL_Event& event) {
  const std::string text = event.text.text;
  if (composing_ && !method_) return settle(text);
  if (is_foreign_key_) return;
  learn_right_alt(text);
  const Modifiers held = input_.modifiers;
  if (is_printable(text) && !held.ctrl && !held.alt) order_.add(event::Text{text}, EventOrder::Of::Key);
}

void WindowInputState::composition(const SDL_Event& event) {
  const bool is_long = event.type == SDL_TEXTEDITING_EXT;
  const char* const text = is_long ? event.editExt.text : event.edit.text;
  const auto cursor = size_t(std::max(0, is_long ? event.editExt.start : event.edit.start));
  const auto chosen = size_t(std::max(0, is_long ? event.editExt.length : event.edit.length));
  compose({text ? text : "", cursor, cursor, cursor + chosen});
  if (is_long) SDL_free(event.editExt.text);
}

void WindowInputState::compose(event::ImePreedit preedit) {
  const bool is_over = preedit.text.empty();
  if (is_over && !composing_) return;
  if (!std::exchange(composing_, true)) order_.add(event::ImeEnabled{}, EventOrder::Of::Method);
  order_.add(std::move(preedit), EventOrder::Of::Method);
  if (is_over) close_composition();
}

void WindowInputState::settle(const std::string& text) {
  if (!text.empty()) order_.add(event::ImeCommit{text}, EventOrder::Of::Method);
  close_composition();
}

void WindowInputState::close_composition() {
  order_.add(event::ImeDisabled{}, EventOrder::Of::Method);
  composing_ = false;
}

// The unfinished text stays where it is, and the input method starts again at the new place.
void WindowInputState::leave_composition_behind() {
  if (!composing_ || !method_) return;
  close_composition();
  method_->drop_composition();
}

bool WindowInputState::hear_method() {
  const auto events = method_ ? method_->take_events() : std::vector<input_method::Event>();
  for (const input_method::Event& event : events) {
    if (const auto* answer = std::get_if<input_method::Answer>(&event))
      order_.answer(EventOrder::Asked::Method, answer->is_taken);
    if (const auto* composed = std::get_if<input_method::Composed>(&event))
      compose({composed->text, composed->cursor, composed->chosen_begin, composed->chosen_end});
    if (const auto* written = std::get_if<input_method::Written>(&event)) settle(written->text);
    if (const auto* key = std::get_if<input_method::Key>(&event)) press_again(*key);
  }
  return !events.empty();
}

// An input method hands back keys that it doesn't use, after writing its word. It may also send a Backspace to replace
// a letter.
void WindowInputState::press_again(const input_method::Key& key) {
  constexpr uint32_t SHIFT = 1, CTRL = 4, ALT = 8;
  const bool ctrl = key.modifiers & CTRL;
  const Modifiers held{
      .alt = bool(key.modifiers & ALT), .ctrl = ctrl, .shift = bool(key.modifiers & SHIFT), .command = ctrl};
  if (const auto meant = translate_key(key.keysym))
    press({*meant, {}, key.pressed, false, held}, EventOrder::Of::Method);
  char text[8] = "";
  xkb_keysym_to_utf8(key.keysym, text, sizeof text);
  if (key.pressed && is_printable(text) && !held.ctrl && !held.alt)
    order_.add(event::Text{text}, EventOrder::Of::Method);
}

void WindowInputState::pointer_moved(float x, float y) {
  pointer_ = Vec2{x, y} / units_per_point();
  order_.add(event::PointerMoved{*pointer_});
}

void WindowInputState::pointer_button(PointerButton button, bool pressed) {
  if (pressed) leave_composition_behind();
  if (!pointer_) return;
  const double time = std::exchange(pointer_time_, {}).value_or(now());
  const Id seen = revealed_.is_new(time) ? Id::of("another window") : seen_at(ctx_, *pointer_, time);
  order_.add(event::PointerPress{*pointer_, button, pressed, input_.modifiers, time, seen});
}

// `notches` are to the right and up; the toolkit's are towards the start of the content.
void WindowInputState::wheel(Vec2 notches) {
  order_.add(event::Wheel{true, {0 - notches.x, notches.y}, input_.modifiers});
}

// The first finger also moves the pointer.
void WindowInputState::touch(const SDL_Event& event) {
  const SDL_TouchFingerEvent& finger = event.tfinger;
  pointer_time_.reset();  // that was for a mouse event
  revealed_ = {};
  int width = 0, height = 0;
  SDL_GetWindowSize(window_, &width, &height);
  const float x = finger.x * float(width), y = finger.y * float(height);
  const auto phase = event.type == SDL_FINGERDOWN ? event::Touch::Start
                     : event.type == SDL_FINGERUP ? event::Touch::End
                                                  : event::Touch::Move;
  order_.add(event::Touch{uint64_t(finger.touchId), uint64_t(finger.fingerId), phase, Vec2{x, y} / units_per_point(),
                          finger.pressure});
  if (pointer_touch_ && *pointer_touch_ != finger.fingerId) return;
  if (phase != event::Touch::End) {
    pointer_moved(x, y);
    if (phase == event::Touch::Start) pointer_button(PointerButton::Primary, true);
    pointer_touch_ = finger.fingerId;
    return;
  }
  pointer_button(PointerButton::Primary, false);
  pointer_touch_.reset();
  pointer_.reset();
  order_.add(event::PointerGone{});
}

bool WindowInputState::system_event(const SDL_Event& event) {
  if (const auto held = x11::held_keys(event)) foreign_keys_.look(*held);
  const auto key = x11::pressed_key(event);
  if (key) is_foreign_key_ = foreign_keys_.claims(key->code, key->pressed, x11::key_time(event).value_or(0));
  if (key && !is_foreign_key_) {
    keysym_ = key->keysym;
    if (const auto writes = x11::right_alt_writes(keysym_)) right_alt_writes_ = *writes;
    order_.next_key();
    // Passwords are typed without the input method, as everywhere on the desktop.
    if (method_ && keysym_ && !is_typing_password(ctx_) && method_->offer(*key)) order_.ask(EventOrder::Asked::Method);
  }
  if (const auto drag = x11::drag(event)) {
    if (*drag == x11::Drag::LetGo && is_dragged_over_) drop_.let_go(now());
    is_dragged_over_ = *drag == x11::Drag::FilesOver || *drag == x11::Drag::WordsOver;
    input_.hovered_files.clear();
    if (*drag == x11::Drag::FilesOver) input_.hovered_files.emplace_back();
    return true;
  }
  if (auto words = x11::dropped_words(event)) drop_.bring(std::move(*words));
  if (const auto stamp = x11::pointer_time(event)) pointer_time_ = server_clock_.time_of(*stamp, now());
  if (const auto to = x11::pointer_movement(event)) revealed_.move(*to / units_per_point());
  if (const auto entry = x11::pointer_entry(event)) {
    revealed_.enter(entry->at / units_per_point(), pointer_time_.value_or(now()));
    if (entry->is_from_child) pointer_moved(entry->at.x, entry->at.y);
    return entry->is_from_child;
  }
  const auto notches = smooth_scroll_.translate(event);
  if (!notches || !pointer_) return false;  // the wheel turned over another window
  wheel(*notches);
  return true;
}

double WindowInputState::now() const {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start_).count();
}

RawInput WindowInputState::take_input() {
  input_.time = now();
  int width = 0, height = 0;
  SDL_GL_GetDrawableSize(window_, &width, &height);
  const Vec2 size = Vec2{float(width), float(height)} / pixels_per_point();
  const bool minimised = SDL_GetWindowFlags(window_) & SDL_WINDOW_MINIMIZED;
  if (width > 0 && height > 0 && !minimised) input_.screen_rect = Rect{{}, size};
  input_.window.native_pixels_per_point = window_scale_ * pixels_per_unit();
  dropped(ctx_) = drop_.take_new();
  for (Event& arrival : drop_.take_arrivals(*input_.time)) order_.add(std::move(arrival));
  RawInput taken = input_.take();
  if (has_pressed_ && last_press_missed(ctx_)) drop_actions_for_missed(taken.events, behind_press_);
  const bool waits = has_acted_ && !taken.events.empty();
  const auto next = waits ? taken.events.begin() : fill_paste(ctx_, clipboard_, taken.events);
  input_.events.assign(std::make_move_iterator(next), std::make_move_iterator(taken.events.end()));
  taken.events.erase(next, taken.events.end());
  taken.modifiers = modifiers_at(taken.events, taken.modifiers);
  has_acted_ = has_action(taken.events, is_typing(ctx_));
  has_pressed_ = begins_with_press(taken.events);
  behind_press_ = input_.events.size();
  return taken;
}

bool WindowInputState::has_more_input() const {
  return !input_.events.empty() && !waits_for_paste(clipboard_, input_.events);
}

void WindowInputState::set_scale(float scale) {
  window_scale_ = scale;
}

void WindowInputState::set_system_dark(optional<bool> dark) {
  input_.system_dark = dark;
}

}
