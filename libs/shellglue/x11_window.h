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

// What SDL leaves to X11. On another window system these do nothing.
namespace shellglue::x11 {

// Left alone, Xlib ends the program at any error, such as those of a graphics driver that an update has replaced.
// Errors are logged from then on. Call it after SDL_Init.
void survive_errors();

// These read SDL's system events. Each comes right before the event that SDL makes of it.
std::optional<input_method::Key> pressed_key(const SDL_Event&);        // also when it is released
std::optional<screen_reader::KeyStroke> key_stroke(const SDL_Event&);  // with the key's name
std::optional<uint32_t> key_time(const SDL_Event&);                    // in milliseconds
std::optional<std::set<uint32_t>> held_keys(const SDL_Event&);         // by code, as the keyboard comes to the window
std::optional<bool> right_alt_writes(uint64_t keysym);                 // none: another key

std::optional<uint32_t> pointer_time(const SDL_Event&);  // in milliseconds; none: not about the mouse

std::optional<toolkit::Vec2> pointer_movement(const SDL_Event&);  // where to

// The pointer is over this window now, since it moved or since another window has gone from over it.
struct PointerEntry {
  toolkit::Vec2 at;
  bool is_from_child = false;  // a web page's window within ours: SDL tells only of the next movement
};
std::optional<PointerEntry> pointer_entry(const SDL_Event&);

// The window manager takes the pointer until the button comes up, which then nobody else sees.
void start_move(SDL_Window*);
void start_resize(SDL_Window*, toolkit::ResizeEdge);

// What is there stays until the next frame is painted: no flash of the background while resizing.
void keep_contents_on_resize(SDL_Window*);

// Wishes that a window manager may ignore.
enum class Level : uint8_t { Top, Bottom };
void keep_at(SDL_Window*, Level, bool on);  // of a window that is shown
void enable_buttons(SDL_Window*, toolkit::WindowButtons);
void set_resize_increments(SDL_Window*, int width, int height);  // 0: none
void set_frame_theme(SDL_Window*, std::string_view variant);     // empty: the desktop's own

// SDL waits until the window manager has mapped the window, and some don't as long as the user is on another workspace.
// These wait for nobody. False: there is no window manager, or no X11.
bool map(SDL_Window*);
bool activate(SDL_Window*);            // brings the user to its workspace
bool move(SDL_Window*, int x, int y);  // the corner of its frame
bool end_maximised(SDL_Window*);

void read_state_again(SDL_Window*);  // when it is mapped, SDL takes it for one that isn't maximised
void withdraw(SDL_Window*);          // from the taskbar too
void remove_icon(SDL_Window*);
void let_mouse_through(SDL_Window*, bool);

SDL_Cursor* themed_cursor(SDL_Window*, const char* name);  // by its name in CSS; null: the cursor theme lacks it

void* native_handle(SDL_Window*);  // the X11 window's id; null: none

}
