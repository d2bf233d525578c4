#pragma once

#include <cstdint>
#include <deque>
#include <vector>

#include "toolkit/input.h"

namespace shellglue {

// An input method answers later whether it takes a key, and what it writes stands before that key. Until then the key's
// events wait, and all that follow them.
class EventOrder {
 public:
  explicit EventOrder(std::vector<toolkit::Event>& arrived) : arrived_(arrived) {}

  // Of the key that was asked about: it goes when the method takes that. Of the method: it doesn't wait.
  enum class Of : uint8_t { Key, Method, Others };

  void ask();  // about the key whose events come next
  void answer(bool is_taken);
  void add(toolkit::Event, Of = Of::Others);

 private:
  struct Waiting {
    uint64_t behind;  // the answer that it waits for
    bool of_key;
    toolkit::Event event;
  };

  std::vector<toolkit::Event>& arrived_;
  std::deque<Waiting> waiting_;
  uint64_t asked_ = 0, answered_ = 0;
};

}
