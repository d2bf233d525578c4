/*
 * Stands between the toolkit and a screen reader in both directions. Pressed keys become numbered
 * questions, which are settled strictly in the order of typing, by an answer or by running out of
 * time. The reader's requests become focus changes, selections and input events, spread over
 * several frames where they would disturb each other. After a frame the reader gets the tree of
 * widgets, which also tells whether the next keys go into a password field.
 */
#include "shellglue/screen_reader.h"

#include <algorithm>
#include <cstdlib>

#include <SDL.h>
#include <X11/keysym.h>

#include "base/text/utf8.h"
#include "shellglue/accessible_tree.h"
#include "shellglue/keys.h"
#include "shellglue/x11_window.h"
#include "toolkit/keyboard.h"
#include "toolkit/widget_details.h"

namespace shellglue {
namespace {

using namespace toolkit;
using screen_reader::Request, screen_reader::Role;

// Press and release go into the same frame, so the key doesn't stay held.
void press(RawInput& input, Key key, Modifiers held = {}) {
  input.events.push_back(event::KeyPress{.key = key, .pressed = true, .modifiers = held});
  input.events.push_back(event::KeyPress{.key = key, .pressed = false, .modifiers = held});
}

constexpr auto PATIENCE = std::chrono::milliseconds(500);  // for a reader that doesn't say whether it takes a key

// Keys that do nothing by themselves. Readers aren't asked about them: they take some, and then Shift+Insert wouldn't
// paste.
bool is_modifier(int32_t symbol) {
  return symbol == XK_Insert || symbol == XK_KP_Insert || (symbol >= XK_Shift_L && symbol <= XK_Hyper_R);
}

// Whether the user holds the key for the reader's commands. If that is Caps Lock, the reader keeps it from locking.
bool holds_command_key(uint32_t modifiers) {
  constexpr uint32_t CAPS_LOCK = 2, NUM_LOCK = 16;
  const uint8_t* held = SDL_GetKeyboardState(nullptr);
  // The keypad's 0 acts as Insert only while Num Lock is off; otherwise it types a digit.
  return held[SDL_SCANCODE_INSERT] || (held[SDL_SCANCODE_KP_0] && !(modifiers & NUM_LOCK)) ||
         (held[SDL_SCANCODE_CAPSLOCK] && !(modifiers & CAPS_LOCK));
}

}

// The callback copies `ctx_`, which works because that member is declared before `bridge_` and so
// is set up first.
ScreenReader::ScreenReader(Context ctx, std::string program)
    : ctx_(std::move(ctx)), bridge_(std::move(program), [ctx = ctx_] { ctx.request_redraw(); }) {}

void ScreenReader::hear(const SDL_Event& event, EventOrder& order) {
  if (!bridge_.is_active()) return;
  auto stroke = x11::key_stroke(event);
  if (!stroke) return;
  const char32_t letter = character_of(uint64_t(stroke->symbol));
  // Space and keys without a character don't count as writing, so they are reported in password
  // fields, too.
  stroke->writes = letter > ' ';
  if (stroke->writes) {
    // Don't report what is typed into a password field.
    if (in_password_ && !holds_command_key(stroke->modifiers)) return;
    stroke->text.clear();
    text::append_utf8(stroke->text, letter);
  }
  // True once a question has run out unanswered and no other is open: 3 asked, 2 answered, none
  // left. Keys are then reported without a question, and typing isn't held up each time, until the
  // late answer raises `answered_` to 3.
  const bool is_slow = asked_ > answered_ && questions_.empty();
  if (stroke->is_pressed && !is_modifier(stroke->symbol) && !is_slow) {
    stroke->question = ++asked_;
    questions_.push_back({asked_, std::chrono::steady_clock::now() + PATIENCE, {}});
    order.ask(EventOrder::Asked::Reader);
    // Without an answer nothing else might start a frame, and the key would be held beyond its
    // time.
    ctx_.request_redraw_after(std::chrono::duration<double>(PATIENCE).count());
  }
  bridge_.tell_key(std::move(*stroke));
}

void ScreenReader::take_key_answers(EventOrder& order) {
  for (const auto& [number, is_taken] : bridge_.take_key_answers()) {
    // A late answer finds its question gone, but still counts here and ends the slow state.
    answered_ = std::max(answered_, number);
    const auto question = std::ranges::find(questions_, number, &Question::number);
    if (question != questions_.end()) question->is_taken = is_taken;
  }
  const bool is_active = bridge_.is_active();
  // Without a reader no answer will come. The loop below then lets all held keys through, and the
  // next reader doesn't start out as slow.
  if (!is_active) answered_ = asked_;
  for (const auto now = std::chrono::steady_clock::now(); !questions_.empty(); questions_.pop_front()) {
    const Question& oldest = questions_.front();
    // If key 4 is unanswered and key 5 is answered, both wait until 4 is settled. Otherwise they
    // would reach the toolkit in the wrong order.
    if (!oldest.is_taken && is_active && now < oldest.until) break;
    order.answer(EventOrder::Asked::Reader, oldest.is_taken.value_or(false));
  }
}

// False: the request doesn't concern a text.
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
  // The events above are only queued, so the focus and the selection set here are in place when
  // the frame handles them.
  ctx_.request_focus(field);
  const bool is_place = request.kind == Request::Paste;
  // A paste goes in at `begin` and replaces nothing. The others act on the text from `begin` to
  // `end`, so replacing 3 to 7 with an empty text selects these and presses Delete.
  ctx_.data().set(field, TextEditState{CursorRange{request.begin, is_place ? request.begin : request.end}});
  return true;
}

void ScreenReader::take_requests(RawInput& input, WindowInputState& window) {
  set_listener(ctx_, bridge_.is_active());
  // New requests line up behind those left from earlier frames.
  std::ranges::move(bridge_.take_requests(), std::back_inserter(waiting_));
  while (!waiting_.empty()) {
    const Request request = std::move(waiting_.front());
    waiting_.pop_front();
    const Id widget{request.node};
    if (!is_in_reach(ctx_, widget)) continue;
    if (edits(request, input, window)) break;  // a field has one selection in each frame
    if (request.kind == Request::Click) {
      // Works like Enter: whatever opens takes the keyboard, and gives it back to this widget.
      if (sense_of(ctx_, widget).value_or(Sense{}).focusable) move_focus(ctx_, widget);
      // The event names its widget and doesn't depend on the focus, so further requests can follow
      // in this frame.
      input.events.push_back(event::Activate{widget});
      continue;
    }
    move_focus(ctx_, widget);
    // The sign gives the direction: -3 presses the left arrow three times, and 0 presses nothing.
    for (int i = 0; i < std::abs(request.steps); ++i)
      press(input, request.steps < 0 ? Key::ArrowLeft : Key::ArrowRight);
    if (request.kind == Request::OpenMenu) press(input, Key::F10, {.shift = true});
    if (request.kind != Request::Focus) break;  // keys go to the widget that has the focus
  }
  if (!waiting_.empty()) ctx_.request_redraw();
}

void ScreenReader::show(const PlatformOutput& output, const WindowInfo& window) {
  // The second check follows what take_requests set before the frame. If a reader came only after
  // that, the toolkit hasn't listed its widgets yet.
  if (!bridge_.is_active() || !has_listener(ctx_)) return;
  auto tree = accessible_tree(ctx_, output, window);
  const auto focused = std::ranges::find_if(tree.nodes, &screen_reader::Node::is_focused);
  // Has to be read before the tree is moved into the bridge.
  in_password_ = focused != tree.nodes.end() && focused->role == Role::Password;
  bridge_.show(std::move(tree));
}

}
