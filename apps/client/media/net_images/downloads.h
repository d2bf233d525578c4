#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "media/fairness/owner.h"

// Downloads files on a thread of its own. The owners take turns (fairness/fair_queue.h).
namespace net_images {

struct Download {
  std::string bytes, mime;
  uint16_t status = 0;  // 0: no answer
  std::string error;    // empty: the file is complete
  bool timed_out = false, too_big = false;
};

class Downloads {
 public:
  // A file that takes longer than `turn` makes way for others, and goes on later where it stopped.
  explicit Downloads(std::chrono::milliseconds turn = std::chrono::seconds(30));
  ~Downloads();  // breaks off all downloads, without calling `done`

  // `work` and `done` are called on the thread of the downloads.
  void post(std::function<void()> work);
  struct Wanted {
    std::string address;
    media::Owner owner{};
    std::function<bool()> is_awaited;  // asked before and during the download; false: it is dropped, without `done`
    std::function<void(Download)> done;
  };
  // Twelve at once. The others wait for their turn, but never for a slow host that another owner has chosen.
  void get(Wanted);

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}
