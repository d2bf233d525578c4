#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>

// The one running client of this user. Others find it by its socket, never by the name of its program.
namespace instance {

// While it lives, this process is the running client.
class Running {
 public:
  explicit Running(std::function<void()> asked_to_quit);  // called on a thread of its own, once or more
  ~Running();

  // What a client is told that was just started and wants this one's place: the user is being asked, or has answered
  // that this one stays.
  enum class Answer : uint8_t { Wait, Stays };
  void answer(Answer);

 private:
  struct Listener;
  std::unique_ptr<Listener> listener_;
};

std::optional<int> running_process();

// Asks it to quit, and ends it when it hasn't gone in that time, unless its user wants to keep it. True: nothing runs
// any more.
bool close_running(std::chrono::milliseconds patience = std::chrono::seconds(3));

}
