#include "shellglue/screen_reader.h"

#include <algorithm>
#include <cstdlib>

#include <SDL.h>

#include "base/text/utf8.h"
#include "shellglue/accessible_tree.h"
#include "shellglue/keys.h"
#include "shellglue/x11_window.h"
#include "toolkit/keyboard.h"
#include "toolkit/widget_details.h"

namespace shellglue {
namespace {

using namespace toolkit;
using screen_reader::KeyStroke, screen_reader::Request, screen_reader::Role;

void press(RawInput& input, Key key, Modifiers held = {}) {
  input.events.push_back(event::KeyPress{.key = key, .pressed = true, .modifiers = held});
  input.events.push_back(event::KeyPress{.key = key, .pressed = false, .modifiers = held});
}

// Screen readers take their commands while Insert is held, on the keypad too. A key that comes up always counts: it may
// have gone down before.
bool is_command(const SDL_Event& event) {
  if (event.type != SDL_KEYDOWN && event.type != SDL_TEXTINPUT) return false;
  const uint8_t* held = SDL_GetKeyboardState(nullptr);
  const bool on_keypad = held[SDL_SCANCODE_KP_0] && !(SDL_GetModState() & KMOD_NUM);
  if (!held[SDL_SCANCODE_INSERT] && !on_keypad) return false;
  const SDL_Scancode key = event.type == SDL_KEYDOWN ? event.key.keysym.scancode : SDL_SCANCODE_UNKNOWN;
  return key != SDL_SCANCODE_INSERT && key != SDL_SCANCODE_KP_0;
}

}

ScreenReader::ScreenReader(Context ctx, std::string program)
    : ctx_(std::move(ctx)), bridge_(std::move(program), [ctx = ctx_] { ctx.request_redraw(); }) {}

bool ScreenReader::hear(const SDL_Event& event) {
  if (!bridge_.is_active()) return false;
  if (auto stroke = x11::key_stroke(event)) tell(std::move(*stroke));
  return is_command(event);
}

// What is written into a password field is nobody's business.
void ScreenReader::tell(KeyStroke stroke) {
  const char32_t letter = character_of(uint64_t(stroke.symbol));
  stroke.writes = letter > ' ';
  if (stroke.writes) {
    if (in_password_) return;
    stroke.text.clear();
    text::append_utf8(stroke.text, letter);
  }
  bridge_.tell_key(std::move(stroke));
}

// False: it doesn't change a text.
bool ScreenReader::edits(const Request& request, RawInput& input, WindowInputState& window) {
  const Id field{request.node};
  switch (request.kind) {
  case Request::Replace:
    if (request.text.empty())
      press(input, Key::Delete);
    else
      input.events.push_back(event::Text{request.text});
    break;
  case Request::Copy:
    input.events.push_back(event::Copy{});
    break;
  case Request::Cut:
    input.events.push_back(event::Cut{});
    break;
  case Request::Paste:
    window.paste();
    break;
  case Request::Select:
    break;
  default:
    return false;
  }
  ctx_.request_focus(field);
  const bool is_place = request.kind == Request::Paste;
  ctx_.data().set(field, TextEditState{CursorRange{request.begin, is_place ? request.begin : request.end}});
  return true;
}

void ScreenReader::take_requests(RawInput& input, WindowInputState& window) {
  set_listener(ctx_, bridge_.is_active());
  std::ranges::move(bridge_.take_requests(), std::back_inserter(waiting_));
  while (!waiting_.empty()) {
    const Request request = std::move(waiting_.front());
    waiting_.pop_front();
    const Id widget{request.node};
    if (!is_in_reach(ctx_, widget)) continue;
    if (edits(request, input, window)) break;  // a field has one selection in each frame
    if (request.kind == Request::Click) {
      input.events.push_back(event::Activate{widget});
      continue;
    }
    move_focus(ctx_, widget);
    for (int i = 0; i < std::abs(request.steps); ++i)
      press(input, request.steps < 0 ? Key::ArrowLeft : Key::ArrowRight);
    if (request.kind == Request::OpenMenu) press(input, Key::F10, {.shift = true});
    if (request.kind != Request::Focus) break;  // keys go to the widget that has the focus
  }
  if (!waiting_.empty()) ctx_.request_redraw();
}

void ScreenReader::show(const PlatformOutput& output, const WindowInfo& window) {
  if (!bridge_.is_active() || !has_listener(ctx_)) return;
  auto tree = accessible_tree(ctx_, output, window);
  const auto focused = std::ranges::find_if(tree.nodes, &screen_reader::Node::is_focused);
  in_password_ = focused != tree.nodes.end() && focused->role == Role::Password;
  bridge_.show(std::move(tree));
}

}
