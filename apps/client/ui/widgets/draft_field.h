#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "toolkit/context.h"

// Changes to a field's text that don't come from its own keys. Positions are counted in characters.
namespace ui {

struct DraftField {
  toolkit::Context& ctx;
  toolkit::Id id;
  std::string& text;

  toolkit::CursorRange selection() const;  // at the end if there is none
  std::string_view between(size_t from, size_t to) const;
  void select(toolkit::CursorRange);
  void replace(size_t from, size_t to, std::string_view with);  // the cursor goes behind `with`
};

}
