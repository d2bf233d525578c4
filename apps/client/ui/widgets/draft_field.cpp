/*
 * Turns character positions into byte offsets to read and change the caller's string. A
 * replacement also updates the field's waiting gaps and then its stored selection, so that all
 * three still fit together.
 */
#include "ui/widgets/draft_field.h"

#include <algorithm>

#include "toolkit/text_editor.h"
#include "toolkit/text_gaps.h"

namespace ui {

using namespace toolkit;

CursorRange DraftField::selection() const {
  // The stored selection may be older than the text, so both ends are held to its present length.
  const size_t end = character_of(text, text.size());
  const CursorRange kept = ctx.data().get_or(id, TextEditState{}).selection.value_or(CursorRange{end, end});
  return {std::min(kept.anchor, end), std::min(kept.cursor, end)};
}

// The view points into the text and is void after a replace().
std::string_view DraftField::between(size_t from, size_t to) const {
  const size_t begin = byte_of(text, from);
  return std::string_view(text).substr(begin, byte_of(text, to) - begin);
}

void DraftField::select(CursorRange range) {
  ctx.data().set(id, TextEditState{range});
}

// `with` is read again after the text has changed, so it must not be a view of that text.
void DraftField::replace(size_t from, size_t to, std::string_view with) {
  const size_t begin = byte_of(text, from), size = byte_of(text, to) - begin, end = begin + with.size();
  auto& waiting = waiting_fields(ctx);
  const auto field = waiting.find(id);
  const auto follow = [&] {
    if (field != waiting.end()) field->second.gaps.follow(text, end);
  };
  // First inserts, then erases, so that a paste that is still to arrive behind the old words ends up behind the new
  // ones.
  text.insert(begin, with);
  follow();
  text.erase(end, size);
  follow();
  const size_t behind = from + character_of(with, with.size());
  select({behind, behind});
}

}
