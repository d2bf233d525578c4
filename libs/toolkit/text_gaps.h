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

// Asynchronous paste. A place in a text for something pasted that isn't there yet, as the program that holds it takes
// its time.
struct TextGap {
  uint64_t number = 0;      // of the event::Arrival that fills it
  size_t from = 0, to = 0;  // bytes that give way to it
  bool takes_words = true;  // no: they were deleted with the text around them, and only files still count
};

// Where everything stands once a gap is filled, in characters.
struct FilledGap {
  size_t first = 0, last = 0, end = 0;  // what gave way, and the end of what came
  size_t moved(size_t place) const;
  CursorRange moved(CursorRange range) const { return {moved(range.anchor), moved(range.cursor)}; }
};

// The gaps of one text, in the order of the key presses. They move with what is written around them.
struct TextGaps {
  std::string text;
  std::vector<TextGap> all{};

  // With the byte where the caret stands if somebody has written there. False: nothing of the old text is left.
  bool follow(std::string_view now, std::optional<size_t> caret = {});
  void selection_replaced(size_t from, size_t to);  // of the text that it knows; before it follows
  std::optional<FilledGap> fill(uint64_t number, std::string_view words, TextEditor&);   // none: it isn't among them
  std::optional<FilledGap> fill(uint64_t number, std::string_view words, std::string&);  // the same where no field is
  bool holds(uint64_t number) const;
};

// A text field that waits for something pasted.
struct WaitingField {
  TextGaps gaps;
  uint64_t pass = 0;        // in which it was drawn last
  bool one_line = false;    // Enter is no letter there
  bool is_another = false;  // the screen has put quite another text there
  double since = 0;         // InputState::time

  void await(TextGap, std::string_view text, double now);
};
std::map<Id, WaitingField>& waiting_fields(Context&);

// Empties a field. What is still to be pasted there goes along with its text.
TextGaps take_text(Context&, Id field, std::string& text);

}
