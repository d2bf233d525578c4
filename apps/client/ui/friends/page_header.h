#pragma once

#include <cstdint>
#include <optional>
#include <span>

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

void draw_page_strip(Ui&, const char* icon, const Caption& title, Body rest);

// Draws the tabs after the title, with a dot between them. Returns the one that was clicked.
std::optional<size_t> draw_tabs(Ui&, std::span<const Tab>);
std::optional<size_t> draw_page_header(Ui&, const char* icon, const Caption& title, std::span<const Tab>);  // both

// What the pages say when there is nothing to list.
void draw_empty_page(Ui&, const char* text);

}
