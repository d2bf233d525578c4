#include "toolkit/text_gaps.h"

#include <algorithm>

#include "toolkit/context.h"
#include "toolkit/text_editor.h"

namespace toolkit {

namespace {

bool goes_on(std::string_view text, size_t at) {
  return at < text.size() && (uint8_t(text[at]) & 0xC0) == 0x80;
}

struct WaitingFields {
  std::map<Id, WaitingField> by_id;
};

}

size_t FilledGap::moved(size_t place) const {
  return place < first ? place : place <= last ? end : place - last + end;
}

bool TextGaps::holds(uint64_t number) const {
  return std::ranges::find(all, number, &TextGap::number) != all.end();
}

bool TextGaps::follow(std::string_view now, std::optional<size_t> caret) {
  if (text == now) return true;
  const size_t shorter = std::min(text.size(), now.size());
  auto front = size_t(std::ranges::mismatch(text, now).in1 - text.begin());
  auto back =
      size_t(std::mismatch(text.rbegin(), text.rbegin() + ptrdiff_t(shorter), now.rbegin()).first - text.rbegin());
  // Among equal letters, only the caret shows which ones are new.
  if (caret && back >= now.size() - *caret) {
    back = now.size() - *caret;
    front = std::min(front, shorter - back);
  } else {
    back = std::min(back, shorter - front);
  }
  while (goes_on(now, front)) --front;
  while (goes_on(now, now.size() - back)) --back;

  const size_t end = text.size() - back;  // of the removed text
  const auto behind = [&](size_t place) { return place - text.size() + now.size(); };
  for (TextGap& gap : all) {
    if (gap.to <= front) continue;
    if (gap.from >= end) {
      gap.from = behind(gap.from);
      gap.to = behind(gap.to);
    } else {
      gap.from = gap.to = std::min(gap.from, front);  // keeps what was written there meanwhile
    }
  }
  text = now;
  return front > 0 || back > 0;
}

void TextGaps::selection_replaced(size_t from, size_t to) {
  if (from == to) return;
  const bool is_all = from == 0 && to == text.size();
  for (TextGap& gap : all)
    if (is_all || (from < gap.from && gap.to < to)) gap.takes_words = false;
}

std::optional<FilledGap> TextGaps::fill(uint64_t number, std::string_view words, TextEditor& editor) {
  follow(editor.text);
  const auto found = std::ranges::find(all, number, &TextGap::number);
  if (found == all.end()) return {};
  const TextGap gap = *found;
  const auto later = all.erase(found);
  FilledGap filled{character_of(text, gap.from), character_of(text, gap.to)};
  const size_t size = text.size();
  editor.selection = {filled.first, filled.last};
  if (!words.empty() && gap.takes_words) editor.insert(words);
  filled.end = editor.selection.cursor;
  text = editor.text;

  const auto behind = [&](size_t place) { return place - size + text.size(); };
  for (auto each = all.begin(); each != later; ++each)
    for (size_t* place : {&each->from, &each->to})
      if (*place > gap.from) *place = behind(std::max(*place, gap.to));
  for (auto each = later; each != all.end(); ++each)
    for (size_t* place : {&each->from, &each->to})
      if (*place >= gap.from) *place = behind(std::max(*place, gap.to));
  return filled;
}

std::optional<FilledGap> TextGaps::fill(uint64_t number, std::string_view words, std::string& of) {
  CursorRange nowhere;
  TextHistory unused;
  TextEditor editor{.text = of, .selection = nowhere, .history = unused};
  return fill(number, words, editor);
}

void WaitingField::await(TextGap gap, std::string_view text, double now) {
  if (gaps.all.empty()) since = now;
  gaps.follow(text);
  gaps.all.push_back(gap);
}

std::map<Id, WaitingField>& waiting_fields(Context& ctx) {
  return ctx.data().get_or_insert<WaitingFields>(Id::of("waiting_fields")).by_id;
}

TextGaps take_text(Context& ctx, Id field, std::string& text) {
  TextGaps taken;
  if (auto waiting = waiting_fields(ctx).extract(field)) taken = std::move(waiting.mapped().gaps);
  taken.follow(std::exchange(text, {}));
  return taken;
}

}
