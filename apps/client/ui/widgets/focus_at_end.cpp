/*
 * Both functions store a new cursor range for the field and then request the focus: an empty range
 * at the end, or one over the whole text.
 */
#include "ui/widgets/focus_at_end.h"

#include "base/text/characters.h"

namespace ui {

void focus_at_end(Context& ctx, Id field, std::string_view text) {
  const size_t end = text::length(text);
  ctx.data().set(field, TextEditState{CursorRange{end, end}});
  ctx.request_focus(field);
}

void focus_to_replace(Context& ctx, Id field, std::string_view text) {
  ctx.data().set(field, TextEditState{CursorRange{0, text::length(text)}});
  ctx.request_focus(field);
}

}
