#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "ui/settings_frame/page.h"

// The window around the user's, a server's and a channel's settings. Only one is open at a time.
namespace ui::settings_frame {

enum class Shape : uint8_t {
  Card,   // over the dimmed client, with a search; opens on the page that was last shown
  Sheet,  // covers everything below the title bar; opens on its first page
};

struct Window {
  Shape shape;
  std::span<const Entry> (*entries)();
  bool (*has_target)(const store::Store&, Snowflake) = nullptr;  // the window closes when its guild or channel is gone
  void (*draw_head)(App&, Ui&) = nullptr;                        // the top of the sidebar
  void (*draw_foot)(App&, Ui&) = nullptr;
};

std::vector<const Page*> allowed_pages(App&, const Window&, Snowflake target);

// Call neither while drawing. If another window is open, `open` leaves it first (see `leave`). `close` drops what its
// pages remember. A key that is unknown or not allowed is ignored.
void open(App&, const Window&, Snowflake target = {}, std::string_view page_key = {});
void close(App&);
void set_aside(App&);  // closes it; what was typed comes back when the user opens the page again

bool is_open(App&, const Window&);
void focus_search(App&);
void draw(App&, Context&);          // a frame piece
void note_unsaved(App&, Context&);  // in every frame, for anything that would end the program or the login

}
