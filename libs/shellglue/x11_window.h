#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string_view>

#include "platform/input_method.h"
#include "platform/screen_reader/requests.h"
#include "toolkit/output.h"

union SDL_Event;
struct SDL_Cursor;
struct SDL_Window;

// Window functions for X11 that SDL lacks. On another window system these do nothing.
namespace shellglue::x11 {

// By default Xlib ends the program at any error, for example after an update has replaced the graphics driver. After
// this call errors are only logged. Call it after SDL_Init.
void survive_errors();

// These read SDL's system events. Each comes right before the event that SDL makes of it.
std::optional<input_method::Key> pressed_key(const SDL_Event&);        // also when it is released
std::optional<screen_reader::KeyStroke> key_stroke(const SDL_Event&);  // with the key's name
std::optional<uint32_t> key_time(const SDL_Event&);                    // in milliseconds
std::optional<std::set<uint32_t>> held_keys(const SDL_Event&);         // their codes, when the window gets the keyboard
std::optional<bool> right_alt_writes(uint64_t keysym);                 // none: another key

std::optional<uint32_t> pointer_time(const SDL_Event&);  // in milliseconds; none: not about the mouse

std::optional<toolkit::Vec2> pointer_movement(const SDL_Event&);  // the new place

// The pointer is over this window now, because it was moved or because another window above ours has disappeared.
struct PointerEntry {
  toolkit::Vec2 at;
  bool is_from_child = false;  // from a web page's window within ours: SDL reports only the next movement
};
std::optional<PointerEntry> pointer_entry(const SDL_Event&);

// The window manager takes over the pointer until the button is released. We don't see that release.
void start_move(SDL_Window*);
void start_resize(SDL_Window*, toolkit::ResizeEdge);

// The old picture stays until the next frame is painted, so the background doesn't flash while resizing.
void keep_contents_on_resize(SDL_Window*);

// The window manager may ignore these.
enum class Level : uint8_t { Top, Bottom };
void keep_at(SDL_Window*, Level, bool on);  // only for a window that is shown
void enable_buttons(SDL_Window*, toolkit::WindowButtons);
void set_resize_increments(SDL_Window*, int width, int height);  // 0: none
void set_frame_theme(SDL_Window*, std::string_view variant);     // empty: the desktop's own

// SDL's functions for these wait until the window manager has mapped the window, which some don't do while the user is
// on another workspace. These don't wait. False: there is no window manager, or no X11.
bool map(SDL_Window*);
bool activate(SDL_Window*);            // also switches to its workspace
bool move(SDL_Window*, int x, int y);  // the corner of its frame
bool end_maximised(SDL_Window*);

void read_state_again(SDL_Window*);  // call it once the window is mapped: SDL then assumes that it isn't maximised
void withdraw(SDL_Window*);          // hides it, also from the taskbar
void remove_icon(SDL_Window*);
void let_mouse_through(SDL_Window*, bool);

SDL_Cursor* themed_cursor(SDL_Window*, const char* name);  // `name` as in CSS; null: the cursor theme lacks it

void* native_handle(SDL_Window*);  // the X11 window's id; null: none

}
