#pragma once

#include <string>
#include <string_view>

#include "ui/widgets/names.h"

namespace ui::expression {

struct SearchField {
  std::string& text;
  std::string_view id;
  Caption hint;
  bool takes_focus = false;
};

struct SearchAnswer {
  bool changed = false;
  bool submitted = false;  // by Enter
};

// The search field of a picker takes the keyboard whenever nothing else has it.
SearchAnswer draw_search_field(Ui&, const Rect&, const SearchField&);

}
