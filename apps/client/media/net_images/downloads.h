#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "media/fairness/owner.h"

// Files from the network, by one thread of its own. Turns go round among the owners (fairness/fair_queue.h).
namespace net_images {

struct Download {
  std::string bytes, mime;
  uint16_t status = 0;  // 0: no answer
  std::string error;    // empty: all of it is there
  bool timed_out = false, too_big = false;
};

class Downloads {
 public:
  // A file that takes longer than its `turn` makes way for others, and goes on later where it was.
  explicit Downloads(std::chrono::milliseconds turn = std::chrono::seconds(30));
  ~Downloads();  // breaks off what runs, without calling anybody

  // `work` and `done` are called on the thread of the downloads.
  void post(std::function<void()> work);
  struct Wanted {
    std::string address;
    media::Owner owner{};
    std::function<bool()> is_awaited;  // asked on its turn and on the way. False: nobody is called any more
    std::function<void(Download)> done;
  };
  // Twelve at once; the others wait for their turn, but nobody for a host that somebody else has chosen.
  void get(Wanted);

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}
