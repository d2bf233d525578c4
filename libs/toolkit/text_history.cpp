#include "toolkit/text_history.h"

namespace toolkit {

namespace {

constexpr size_t STEPS = 100;
constexpr double PAUSE = 1;  // seconds that end a step

// Joins two changes if the new one continues where the last one ended.
bool join(TextChange& last, const TextChange& next, EditKind kind) {
  if (kind == EditKind::Typing && next.removed.empty() && next.at == last.at + last.inserted.size()) {
    last.inserted += next.inserted;
  } else if (kind == EditKind::Deleting && last.inserted.empty() && next.at + next.removed.size() == last.at) {
    last.removed.insert(0, next.removed);
    last.at = next.at;
  } else if (kind == EditKind::Deleting && last.inserted.empty() && next.at == last.at) {
    last.removed += next.removed;
  } else {
    return false;
  }
  last.after = next.after;
  return true;
}

}

void TextHistory::record(TextChange change, EditKind kind, double time) {
  const bool goes_on = kind == last_kind_ && kind != EditKind::Other && time - last_time_ < PAUSE;
  last_kind_ = kind;
  last_time_ = time;
  undone_.clear();
  if (goes_on && !done_.empty() && join(done_.back(), change, kind)) return;
  if (done_.size() == STEPS) done_.erase(done_.begin());
  done_.push_back(std::move(change));
}

std::optional<CursorRange> TextHistory::undo(std::string& text) {
  last_kind_ = EditKind::Other;
  if (done_.empty()) return {};
  TextChange change = std::move(done_.back());
  done_.pop_back();
  // If an input method's unfinished text changes, a text that was pasted behind it moves.
  if (text.find(change.inserted, change.at) != change.at) {
    done_.clear();
    return {};
  }
  text.replace(change.at, change.inserted.size(), change.removed);
  const CursorRange selection = change.before;
  undone_.push_back(std::move(change));
  return selection;
}

std::optional<CursorRange> TextHistory::redo(std::string& text) {
  if (undone_.empty()) return {};
  TextChange change = std::move(undone_.back());
  undone_.pop_back();
  text.replace(change.at, change.removed.size(), change.inserted);
  const CursorRange selection = change.after;
  done_.push_back(std::move(change));
  return selection;
}

void TextHistory::clear() {
  done_.clear();
  undone_.clear();
}

}
