#pragma once

#include <cstdint>

#include "app/app.h"
#include "ui/widgets/names.h"

// The strip at the top of the home pages: what page it is, then its tabs.
namespace ui::friends {

struct Tab {
  Caption label;
  bool selected = false;
  uint32_t count = 0;       // in a badge
  bool stands_out = false;  // an invitation to do something
};

Response draw_tab(Ui&, const Tab&);
void draw_page_strip(Ui&, const char* icon, const Caption& title, Body rest);
void draw_title_dot(Ui&);                                                       // between the title and tabs
void draw_page_header(Ui&, const char* icon, const Caption& title, Body tabs);  // the strip with the dot

// What the pages say when there is nothing to list.
void draw_empty_page(Ui&, const char* text);

}
