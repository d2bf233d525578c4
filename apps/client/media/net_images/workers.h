#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string>

namespace net_images {

// Threads that exist while there is work. Any thread may call.
class Workers {
 public:
  // `when_idle` runs on the last thread to go, a quarter of a minute after the last job.
  Workers(std::string name, size_t most_threads, std::function<void()> when_idle = {});
  ~Workers();

  // A job's weight is the bytes that it holds. The lightest runs first; as light: in order. `ended` is called once they
  // are free.
  void add(std::function<void()> job, size_t weight = 0, std::function<void()> ended = {});

  // False: jobs hold enough bytes already. Ask again when one has ended.
  bool has_room_for(size_t weight) const;

  void stop();  // drops what waits and returns when nothing runs; from then on nothing is taken

 private:
  struct State;
  std::shared_ptr<State> state_;
};

}
