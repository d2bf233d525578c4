#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "toolkit/input.h"

namespace shellglue {

// Keeps events in order. An input method and a screen reader answer only later whether they take a key, and what the
// method writes belongs before that key. Until then, the key's events and all that follow them wait.
class EventOrder {
 public:
  explicit EventOrder(std::vector<toolkit::Event>& arrived) : arrived_(arrived) {}

  // What an event depends on. Key: the last key; if that is taken, the event is dropped. Method: the input method wrote
  // it, so it doesn't wait for the method's answer.
  enum class Of : uint8_t { Key, Method, Others };
  enum class Asked : uint8_t { Method, Reader };

  void next_key();  // call it before the key's questions and events
  void ask(Asked);
  void answer(Asked, bool is_taken);  // answers the oldest question to that one
  void add(toolkit::Event, Of = Of::Others);

 private:
  struct Question {
    Asked asked;
    uint64_t key;
  };
  struct Waiting {
    uint64_t key;  // the last key before the event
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
