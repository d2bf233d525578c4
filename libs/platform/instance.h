#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "base/result.h"

// The one running client of this user. Others find it by its socket, never by the name of its program.
namespace instance {

// While it lives, this process is the running client: a file lock lets nobody else be that.
class Running {
 public:
  // Closes the running client, and whoever takes its place first. Null: its user keeps it. An error: it can't be
  // reached. `asked_to_quit` is called on a thread of its own, once or more.
  static Result<std::unique_ptr<Running>> take_over(std::function<void()> asked_to_quit,
                                                    std::chrono::milliseconds patience = std::chrono::seconds(5));
  ~Running();

  // What clients are told that were just started and want this one's place. Wait: its user is being asked, or a disk is
  // slow. Stays: its user keeps it. Goes: nothing is lost any more if it hangs and is ended by force.
  enum class Answer : uint8_t { Wait, Stays, Goes };
  void answer(Answer);

 private:
  struct Listener;
  Running() = default;
  std::unique_ptr<Listener> listener_;
};

std::optional<int> running_process();

// Asks it to quit, and ends it when it hasn't gone in that time, unless its user wants to keep it. True: nothing runs
// any more.
bool close_running(std::chrono::milliseconds patience = std::chrono::seconds(3));

}
