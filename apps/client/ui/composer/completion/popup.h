#pragma once

#include <optional>
#include <string>
#include <vector>

#include "toolkit/context.h"
#include "ui/composer/completion/suggestions.h"

namespace ui::composer {

struct Popup {
  toolkit::Rect box;  // the text field's frame; the list is above it, or below if there is more room
  std::string heading;
  const std::vector<Suggestion>& suggestions;
  size_t& selected;      // follows the pointer
  bool by_keys = false;  // the keys changed the selection: scroll to it
};
struct PopupAnswer {
  toolkit::Rect rect;
  std::optional<size_t> clicked;
};
PopupAnswer draw_popup(toolkit::Context&, const Popup&);

}
