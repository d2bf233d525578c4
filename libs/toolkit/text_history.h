#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "toolkit/memory.h"

namespace toolkit {

enum class EditKind : uint8_t { Typing, Deleting, Other };

// Bytes at one place of a text that others took the place of.
struct TextChange {
  size_t at = 0;
  std::string removed, inserted;
  CursorRange before, after;
};

// What a text field can take back. Letters typed in one go come back together.
class TextHistory {
 public:
  void record(TextChange, EditKind, double time);
  std::optional<CursorRange> undo(std::string&);  // none: nothing to take back
  std::optional<CursorRange> redo(std::string&);
  void clear();

 private:
  std::vector<TextChange> done_, undone_;
  EditKind last_kind_ = EditKind::Other;
  double last_time_ = 0;
};

}
