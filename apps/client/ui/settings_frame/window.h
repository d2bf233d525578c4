#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "ui/settings_frame/page.h"

// The frame of the user's, a server's and a channel's settings. One window is open at a time.
namespace ui::settings_frame {

enum class Shape : uint8_t {
  Card,   // over the dimmed client, with a search; opens on the page it showed last
  Sheet,  // covers everything below the title bar; opens on its first page
};

struct Window {
  Shape shape;
  std::span<const Entry> (*entries)();
  bool (*has_target)(const store::Store&, Snowflake) = nullptr;  // the window closes when its guild or channel is gone
  void (*draw_head)(App&, Ui&) = nullptr;                        // of the sidebar
  void (*draw_foot)(App&, Ui&) = nullptr;
};

std::vector<const Page*> allowed_pages(App&, const Window&, Snowflake target);

// Call neither while drawing. To open one leaves another (`leave`); to close drops what its pages remember. A key that
// is unknown or not allowed counts as none.
void open(App&, const Window&, Snowflake target = {}, std::string_view page_key = {});
void close(App&);
void set_aside(App&);  // closes it; what was typed waits for whoever opens the page again

bool is_open(App&, const Window&);
void focus_search(App&);
void draw(App&, Context&);          // a frame piece
void note_unsaved(App&, Context&);  // in every frame, for whatever would end the program or the login

}
