#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "toolkit/input.h"

namespace shellglue {

// An input method and a screen reader answer later whether they take a key, and what a method writes stands before that
// key. Until then the key's events wait, and all that follow them.
class EventOrder {
 public:
  explicit EventOrder(std::vector<toolkit::Event>& arrived) : arrived_(arrived) {}

  // What an event belongs to. Key: the key that came last; the event is dropped when that is taken. Method: the input
  // method wrote it, so it doesn't wait for the method's answer.
  enum class Of : uint8_t { Key, Method, Others };
  enum class Asked : uint8_t { Method, Reader };

  void next_key();  // whose questions and events follow
  void ask(Asked);
  void answer(Asked, bool is_taken);  // the oldest question to it
  void add(toolkit::Event, Of = Of::Others);

 private:
  struct Question {
    Asked asked;
    uint64_t key;
  };
  struct Waiting {
    uint64_t key;  // the last one before it
    bool of_key;
    toolkit::Event event;
  };
  bool waits(uint64_t key) const { return !questions_.empty() && questions_.front().key <= key; }

  std::vector<toolkit::Event>& arrived_;
  std::deque<Question> questions_;
  std::deque<Waiting> waiting_;
  uint64_t key_ = 0;
};

}
