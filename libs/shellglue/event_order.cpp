/*
 * Numbers the keys and holds events back, sorted by key, while a question about their key or an
 * earlier one is open.
 */
#include "shellglue/event_order.h"

#include <algorithm>
#include <utility>

namespace shellglue {

void EventOrder::next_key() {
  ++key_;
}

void EventOrder::ask(Asked asked) {
  questions_.push_back({asked, key_});
}

void EventOrder::answer(Asked asked, bool is_taken) {
  const auto question = std::ranges::find(questions_, asked, &Question::asked);
  if (question == questions_.end()) return;
  const uint64_t key = question->key;
  questions_.erase(question);
  // Drops the key's own events, but not others that merely came after it.
  if (is_taken) std::erase_if(waiting_, [key](const Waiting& each) { return each.of_key && each.key == key; });
  for (; !waiting_.empty() && !waits(waiting_.front().key); waiting_.pop_front())
    arrived_.push_back(std::move(waiting_.front().event));
}

void EventOrder::add(toolkit::Event event, Of source) {
  uint64_t key = key_;
  // If the oldest key the method is still asked about is 3, its text counts as following key 2 and
  // so stands before key 3's events.
  if (source == Of::Method)
    if (const auto question = std::ranges::find(questions_, Asked::Method, &Question::asked);
        question != questions_.end())
      key = question->key - 1;
  if (!waits(key)) return arrived_.push_back(std::move(event));
  // Events with equal keys stay in the order they came.
  const auto place = std::ranges::upper_bound(waiting_, key, {}, &Waiting::key);
  waiting_.insert(place, {key, source == Of::Key, std::move(event)});
}

}
