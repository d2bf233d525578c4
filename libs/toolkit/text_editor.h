#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "toolkit/text_history.h"

namespace toolkit {

// Screens count places in a text in characters, strings in bytes. These convert them.
size_t byte_of(std::string_view, size_t character);
size_t character_of(std::string_view, size_t byte);

// What keys do to a text and its selection. It doesn't know where the letters are drawn.
struct TextEditor {
  std::string& text;
  CursorRange& selection;
  TextHistory& history;
  double time = 0;
  size_t limit = SIZE_MAX;  // in characters
  bool one_line = false;
  bool hides_words = false;  // for a password: the whole text is one word
  const TokenFinder* tokens = nullptr;

  void insert(std::string_view, EditKind = EditKind::Other);  // replaces the selection, with as much as fits
  void erase(bool forward, bool word);                        // the selection, if there is one
  void undo();
  void redo();
  std::string_view selected() const;

  size_t beside(size_t character, bool forward, bool word) const;  // where the cursor moves from there
  CursorRange word_at(size_t character) const;
  CursorRange paragraph_at(size_t character) const;
  size_t outside_tokens(size_t character, size_t from) const;  // for a cursor that moves from `from` to `character`

 private:
  std::optional<CursorRange> token_around(size_t character) const;
  void replace(size_t from, size_t to, std::string_view with, EditKind);
};

}
