#include "toolkit/text_editor.h"

#include <algorithm>

#include "base/text/boundaries.h"

namespace toolkit {

namespace {

bool begins_character(char byte) {
  return (uint8_t(byte) & 0xC0) != 0x80;
}

bool is_control(char byte) {
  return (uint8_t(byte) < 0x20 && byte != '\n' && byte != '\t') || byte == 0x7F;
}

// Converts line ends to "\n", or to spaces if the field has only one line.
std::string cleaned(std::string_view text, bool one_line) {
  std::string result;
  result.reserve(text.size());
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n') continue;
    const char byte = text[i] == '\r' ? '\n' : text[i];
    if (byte == '\n' && one_line)
      result += ' ';
    else if (!is_control(byte))
      result += byte;
  }
  return result;
}

}

size_t byte_of(std::string_view text, size_t character) {
  if (character >= text.size()) return text.size();
  // Skips whole blocks first: counting their characters is many times faster than looking for the right byte.
  constexpr size_t BLOCK = 4096;
  size_t at = 0;
  while (at + BLOCK <= text.size()) {
    const size_t count = character_of(text.substr(at, BLOCK), BLOCK);
    if (count > character) break;
    character -= count;
    at += BLOCK;
  }
  while (at < text.size() && !begins_character(text[at])) ++at;
  for (; at < text.size() && character > 0; --character) {
    do ++at;
    while (at < text.size() && !begins_character(text[at]));
  }
  return at;
}

size_t character_of(std::string_view text, size_t byte) {
  return size_t(std::ranges::count_if(text.substr(0, byte), begins_character));
}

void TextEditor::replace(size_t from, size_t to, std::string_view with, EditKind kind) {
  TextChange change{.at = from, .removed = text.substr(from, to - from), .inserted{with}, .before = selection};
  text.replace(from, to - from, with);
  const size_t cursor = character_of(text, from + with.size());
  selection = change.after = {cursor, cursor};
  history.record(std::move(change), kind, time);
}

void TextEditor::insert(std::string_view typed, EditKind kind) {
  std::string added = cleaned(typed, one_line);
  const auto [from, to] = std::minmax({selection.anchor, selection.cursor});
  if (limit != SIZE_MAX) {
    const size_t staying = character_of(text, text.size()) - (to - from);
    added.resize(byte_of(added, limit > staying ? limit - staying : 0));
  }
  if (added.empty() && (from == to || !typed.empty())) return;
  replace(byte_of(text, from), byte_of(text, to), added, from == to ? kind : EditKind::Other);
}

void TextEditor::erase(bool forward, bool word) {
  auto [from, to] = std::minmax({selection.anchor, selection.cursor});
  const bool is_range = from != to;
  if (!is_range && (forward || word)) {
    (forward ? to : from) = beside(selection.cursor, forward, word);
  } else if (!is_range) {
    const size_t end = byte_of(text, to), begin = text::typed_before(text, end);
    const std::string_view typed = std::string_view(text).substr(begin, end - begin);
    from = outside_tokens(to - character_of(typed, typed.size()), to);
  }
  if (from != to)
    replace(byte_of(text, from), byte_of(text, to), {}, is_range || word ? EditKind::Other : EditKind::Deleting);
}

void TextEditor::undo() {
  if (const auto before = history.undo(text)) selection = *before;
}

void TextEditor::redo() {
  if (const auto after = history.redo(text)) selection = *after;
}

std::string_view TextEditor::selected() const {
  const auto [from, to] = std::minmax({selection.anchor, selection.cursor});
  const size_t begin = byte_of(text, from);
  return std::string_view(text).substr(begin, byte_of(text, to) - begin);
}

size_t TextEditor::beside(size_t character, bool forward, bool word) const {
  if (word && hides_words) return forward ? character_of(text, text.size()) : 0;
  const size_t at = byte_of(text, character);
  const size_t found = word ? (forward ? text::word_end_after(text, at) : text::word_start_before(text, at))
                            : (forward ? text::character_after(text, at) : text::character_before(text, at));
  const std::string_view passed =
      std::string_view(text).substr(std::min(at, found), std::max(at, found) - std::min(at, found));
  const size_t count = character_of(passed, passed.size());
  return outside_tokens(forward ? character + count : character - count, character);
}

std::optional<CursorRange> TextEditor::token_around(size_t character) const {
  if (!tokens || !*tokens) return {};
  const auto all = (*tokens)(text);
  const auto is_around = [=](const CursorRange& each) { return each.anchor < character && character < each.cursor; };
  const auto found = std::ranges::find_if(all, is_around);
  return found == all.end() ? std::nullopt : std::optional(*found);
}

// A moving cursor leaves the token in its direction. Otherwise it goes to the nearer end of the token.
size_t TextEditor::outside_tokens(size_t character, size_t from) const {
  const auto token = token_around(character);
  if (!token) return character;
  const auto [begin, end] = *token;
  if (from >= end) return begin;
  if (from <= begin) return end;
  return character - begin < end - character ? begin : end;
}

CursorRange TextEditor::word_at(size_t character) const {
  if (hides_words) return {0, character_of(text, text.size())};
  const auto [from, to] = text::word_at(text, byte_of(text, character));
  const size_t first = character_of(text, from), last = character_of(text, to);
  const auto begun = token_around(first), ended = token_around(last);
  return {begun ? begun->anchor : first, ended ? ended->cursor : last};
}

CursorRange TextEditor::paragraph_at(size_t character) const {
  const size_t at = byte_of(text, character);
  const size_t before = at == 0 ? std::string::npos : text.rfind('\n', at - 1);
  const size_t end = std::min(text.find('\n', at), text.size());
  return {character_of(text, before == std::string::npos ? 0 : before + 1), character_of(text, end)};
}

}
