#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "toolkit/memory.h"

namespace toolkit {

class Context;
struct TextEditor;

// Asynchronous paste. A place in a text for something pasted that hasn't arrived yet, because the other program is
// slow.
struct TextGap {
  uint64_t number = 0;      // of the event::Arrival that fills it
  size_t from = 0, to = 0;  // the bytes that it will replace
  bool takes_words = true;  // false: the text around the gap was deleted, so only pasted files still count
};

// How places in the text move when a gap is filled, in characters.
struct FilledGap {
  size_t first = 0, last = 0, end = 0;  // first to last was replaced; end: the end of the new text
  size_t moved(size_t place) const;
  CursorRange moved(CursorRange range) const { return {moved(range.anchor), moved(range.cursor)}; }
};

// The gaps of one text, in the order of the key presses. They move when text around them changes.
struct TextGaps {
  std::string text;
  std::vector<TextGap> all{};

  // Adjusts the gaps to the text as it is now. `caret`: the byte where the caret is, if somebody has typed there.
  // False: nothing of the old text is left.
  bool follow(std::string_view now, std::optional<size_t> caret = {});
  void selection_replaced(size_t from, size_t to);  // in the old text; call it before follow()
  std::optional<FilledGap> fill(uint64_t number, std::string_view words, TextEditor&);   // none: there is no such gap
  std::optional<FilledGap> fill(uint64_t number, std::string_view words, std::string&);  // the same without a field
  bool holds(uint64_t number) const;
};

// A text field that waits for something pasted.
struct WaitingField {
  TextGaps gaps;
  uint64_t pass = 0;        // in which it was drawn last
  bool one_line = false;    // it can't contain line breaks
  bool is_another = false;  // the screen has replaced the text by a different one
  double since = 0;         // InputState::time

  void await(TextGap, std::string_view text, double now);
};
std::map<Id, WaitingField>& waiting_fields(Context&);

// Takes the text out of a field, and returns the gaps for what is still to be pasted into it.
TextGaps take_text(Context&, Id field, std::string& text);

}
