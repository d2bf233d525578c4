#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "toolkit/input.h"

namespace shellglue {

uint64_t new_arrival();  // a unique number for an event::Arrival

// The desktop's clipboard. Its contents are held by another program, which may be slow or never answer, so a thread
// asks for them. Without a desktop, this program keeps copied text itself.
class SystemClipboard {
 public:
  struct Answer {
    uint64_t question = 0;
    std::optional<toolkit::event::Paste> content;  // lines end with \n. None: the other program gave nothing
  };

  void write(const std::string&);

  // How long input that follows a paste waits for it. Nobody notices this delay, and most programs answer sooner.
  static constexpr std::chrono::milliseconds PATIENCE{50};

  uint64_t ask(std::function<void()> answered);  // returns the question's number
  bool is_late(uint64_t question) const;
  bool has_answer() const;             // to any question
  std::vector<Answer> take_answers();  // in the order of the questions

 private:
  struct Reading;
  struct Question {
    uint64_t number;
    std::shared_ptr<Reading> reading;
    std::chrono::steady_clock::time_point asked;
  };
  std::shared_ptr<Reading> read(std::function<void()> answered) const;

  std::string own_text_;
  std::vector<Question> open_;
};

}
