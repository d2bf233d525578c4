#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "toolkit/memory.h"

namespace toolkit {

enum class EditKind : uint8_t { Typing, Deleting, Other };

// A replacement of some bytes of a text by others.
struct TextChange {
  size_t at = 0;
  std::string removed, inserted;
  CursorRange before, after;
};

// The changes that a text field can undo. Letters typed in one go are undone together.
class TextHistory {
 public:
  void record(TextChange, EditKind, double time);
  std::optional<CursorRange> undo(std::string&);  // none: nothing to undo
  std::optional<CursorRange> redo(std::string&);
  void clear();

 private:
  std::vector<TextChange> done_, undone_;
  EditKind last_kind_ = EditKind::Other;
  double last_time_ = 0;
};

}
