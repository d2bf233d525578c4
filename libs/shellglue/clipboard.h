#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "platform/clipboard.h"

namespace shellglue {

// The desktop's clipboard. Another program holds what is in it and may keep it to itself, so a thread asks for it.
// Where there is no desktop, the program keeps a text of its own.
class SystemClipboard {
 public:
  void write(const std::string&);

  void ask(std::function<void()> answered);        // nothing new while a question is open
  bool is_asked() const { return bool(answer_); }  // and the answer not taken
  bool is_late() const;                            // too late for what was typed since to wait for it
  bool has_answer() const;
  std::optional<clipboard::Copied> take_answer();  // lines of text end with \n alone. None: not yet

 private:
  struct Answer;

  std::string own_text_;
  std::shared_ptr<Answer> answer_;
  std::chrono::steady_clock::time_point asked_;
};

}
