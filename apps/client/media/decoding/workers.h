#pragma once

#include <cstddef>
#include <functional>
#include <memory>

#include "media/fairness/owner.h"

namespace decoding {

// The threads that wait for decoders. They exist while there is work, and some minutes longer. All files from other
// people share them and one memory budget, so that neither many files nor large ones exceed it, and no one person's
// files hold up everybody else's. Any thread may call.
class Workers {
 public:
  Workers();
  ~Workers();

  struct Job {
    media::Owner owner{};
    size_t memory = 0;                         // that its decoder may take
    size_t weight = 0;                         // bytes that the job holds until it has ended
    std::function<size_t(size_t memory)> run;  // returns how much it needs: if that is more, it runs again with it
    std::function<void()> ended{};             // called once those bytes are free
    bool keeps_memory = false;                 // keeps it after it has run, too
  };
  void add(Job);

  // Takes memory from the budget for as long as the returned pointer lives. Null: others have used it for too long.
  std::shared_ptr<const void> reserve(media::Owner, size_t memory);

  // False: this owner's jobs hold enough bytes already. Ask again when one has ended.
  bool has_room_for(media::Owner, size_t weight) const;

  void when_idle(std::function<void()>);  // called on each thread that has been idle for 15 seconds
  void stop();                            // drops waiting jobs and returns once none runs; later jobs are ignored

 private:
  struct State;
  std::shared_ptr<State> state_;
};

}
