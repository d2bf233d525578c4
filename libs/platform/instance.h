#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

#include "base/result.h"

// The one running client of this user. Others find it by its socket, never by the name of its program.
namespace instance {

// While this exists, this process is the running client. A file lock keeps any other process from becoming it.
class Running {
 public:
  // Closes the running client, and any other that takes its place first. Null: its user wants to keep it. An error: it
  // can't be reached. `asked_to_quit` is called on a thread of its own, once or more.
  static Result<std::unique_ptr<Running>> take_over(std::function<void()> asked_to_quit,
                                                    std::chrono::milliseconds patience = std::chrono::seconds(5));
  ~Running();

  // What this client answers to one that was just started and wants its place. Wait: the user is being asked, or a disk
  // is slow. Stays: the user keeps this one. Goes: it is closing, and nothing is lost if it hangs and is killed.
  enum class Answer : uint8_t { Wait, Stays, Goes };
  void answer(Answer);

 private:
  struct Listener;
  Running() = default;
  std::unique_ptr<Listener> listener_;
};

std::optional<int> running_process();

// Asks the running client to quit, and kills it if it hasn't ended in that time. False: it still runs, for example
// because its user wants to keep it.
bool close_running(std::chrono::milliseconds patience = std::chrono::seconds(3));

}
