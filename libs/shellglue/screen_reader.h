#pragma once

#include <chrono>
#include <deque>
#include <optional>
#include <string>

#include "platform/screen_reader/bridge.h"
#include "shellglue/input.h"
#include "toolkit/context.h"

namespace shellglue {

// Connects the toolkit with screen readers. While none listens, the toolkit doesn't list its widgets, and this does
// nothing.
class ScreenReader {
 public:
  ScreenReader(toolkit::Context, std::string program);

  void hear(const SDL_Event&, EventOrder&);  // a key waits until the reader has decided whether to take it
  void take_key_answers(EventOrder&);        // call it before a frame's input is taken
  void take_requests(toolkit::RawInput&, WindowInputState&);  // before a frame
  void show(const toolkit::PlatformOutput&, const toolkit::WindowInfo&);

 private:
  using Request = screen_reader::Request;
  struct Question {
    uint64_t number = 0;
    std::chrono::steady_clock::time_point until;
    std::optional<bool> is_taken;
  };
  bool edits(const Request&, toolkit::RawInput&, WindowInputState&);

  toolkit::Context ctx_;
  screen_reader::Bridge bridge_;
  std::deque<Request> waiting_;
  std::deque<Question> questions_;  // about keys
  uint64_t asked_ = 0, answered_ = 0;
  bool in_password_ = false;
};

}
