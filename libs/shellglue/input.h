#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <vector>

#include "platform/input_method.h"
#include "shellglue/clipboard.h"
#include "shellglue/event_order.h"
#include "shellglue/file_drop.h"
#include "shellglue/foreign_keys.h"
#include "shellglue/revealed_place.h"
#include "shellglue/server_clock.h"
#include "shellglue/smooth_scroll.h"
#include "toolkit/context.h"

union SDL_Event;
struct SDL_Window;

namespace shellglue {

struct EventOutcome {
  bool redraw = false;
  bool consumed = false;  // the interface has used it
};

// Collects a window's events as input for the toolkit, and applies the toolkit's output to the window.
class WindowInputState {
 public:
  WindowInputState(toolkit::Context, SDL_Window*, size_t max_texture_side);

  EventOutcome translate_window_event(const SDL_Event&);
  toolkit::RawInput take_input();  // once at the start of a frame
  bool has_more_input() const;     // for another frame

  void apply_platform_output(const toolkit::PlatformOutput&);
  void paste();                        // as if the user had pressed the keys for it
  void set_scale(float window_scale);  // the desktop's, before the interface's own zoom
  void set_system_dark(std::optional<bool>);

  float pixels_per_point() const;
  float units_per_point() const;  // in SDL's units, for the window's place and size
  toolkit::WindowInfo& window_info() { return input_.window; }
  EventOrder& order() { return order_; }

 private:
  void window_changed(uint8_t what);
  void key(const SDL_Event&);
  void press(const toolkit::event::KeyPress&, EventOrder::Of);
  void text(const SDL_Event&);
  void learn_right_alt(std::string_view text);
  void composition(const SDL_Event&);
  void compose(toolkit::event::ImePreedit);
  void settle(const std::string&);
  bool hear_method();
  void press_again(const input_method::Key&);
  void pointer_moved(float x, float y);
  void pointer_button(toolkit::PointerButton, bool pressed);
  void touch(const SDL_Event&);
  void wheel(toolkit::Vec2 notches);
  bool system_event(const SDL_Event&);
  void close_composition();
  void leave_composition_behind();
  void apply_cursor(toolkit::CursorShape);
  void apply_ime(const toolkit::PlatformOutput&);
  float pixels_per_unit() const;
  double now() const;  // on the clock of RawInput

  toolkit::Context ctx_;
  SDL_Window* window_;
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
  toolkit::RawInput input_;
  EventOrder order_{input_.events};
  std::optional<input_method::Client> method_;  // none: SDL's own client, if any
  SystemClipboard clipboard_;
  FileDrop drop_;
  bool is_dragged_over_ = false;  // something that can be dropped is over the window
  SmoothScroll smooth_scroll_;
  ServerClock server_clock_;
  std::optional<double> pointer_time_;  // of the mouse event that SDL reports next; none: unknown
  RevealedPlace revealed_;
  bool has_acted_ = false;    // the last frame had a click or an acting key
  bool has_pressed_ = false;  // the user has pressed a button in the last frame
  size_t behind_press_ = 0;   // events that had arrived when the button was pressed
  float window_scale_ = 1;
  std::optional<toolkit::Vec2> pointer_;
  std::optional<int64_t> pointer_touch_;
  uint64_t keysym_ = 0;  // of the key event that SDL reports next
  ForeignKeys foreign_keys_;
  bool is_foreign_key_ = false;  // the key event that SDL reports next isn't for this window
  struct {
    int32_t letter = 0;  // the letter that the key writes by itself
    uint16_t held = 0;
  } last_key_;                     // where only SDL reports keys
  bool right_alt_writes_ = false;  // it is AltGr, and not a modifier for shortcuts
  bool composing_ = false;
  std::optional<toolkit::CursorShape> cursor_;
  std::optional<toolkit::Rect> ime_area_;
  std::optional<toolkit::Id> focused_;  // after the last frame
};

}
