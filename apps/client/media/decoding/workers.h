#pragma once

#include <cstddef>
#include <functional>
#include <memory>

#include "media/fairness/owner.h"

namespace decoding {

// The threads that wait for decoders, which exist while there is work and some minutes longer. All files of others
// share them, and one budget of memory, so that neither many files nor large ones take more than that, and nobody's
// wait for somebody else's. Any thread may call.
class Workers {
 public:
  Workers();
  ~Workers();

  struct Job {
    media::Owner owner{};
    size_t memory = 0;                         // that its decoder may take
    size_t weight = 0;                         // bytes that the job holds until it has ended
    std::function<size_t(size_t memory)> run;  // answers how much it needs: if that is more, it runs again with it
    std::function<void()> ended{};             // once those bytes are free
    bool keeps_memory = false;                 // after it has run
  };
  void add(Job);

  // Memory for as long as the answer lives, which needs no thread meanwhile. None: others have it for too long.
  std::shared_ptr<const void> reserve(media::Owner, size_t memory);

  // False: this owner's jobs hold enough bytes already. Ask again when one has ended.
  bool has_room_for(media::Owner, size_t weight) const;

  void when_idle(std::function<void()>);  // runs on each thread that has rested for a quarter of a minute
  void stop();  // drops what waits and returns when nothing runs; from then on nothing is taken

 private:
  struct State;
  std::shared_ptr<State> state_;
};

}
