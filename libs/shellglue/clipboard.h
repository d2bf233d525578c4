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

uint64_t new_arrival();  // the number of an event::Arrival, which no other has

// The desktop's clipboard. Another program holds what is in it and may keep it to itself, so a thread asks for it.
// Where there is no desktop, the program keeps a text of its own.
class SystemClipboard {
 public:
  struct Answer {
    uint64_t question = 0;
    std::optional<toolkit::event::Paste> content;  // lines of text end with \n alone. None: it was kept
  };

  void write(const std::string&);

  // How long what was typed after a paste waits for it: nobody notices, and most programs are sooner done.
  static constexpr std::chrono::milliseconds PATIENCE{50};

  uint64_t ask(std::function<void()> answered);  // answers the question's number
  bool is_late(uint64_t question) const;
  bool has_answer() const;             // to any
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
