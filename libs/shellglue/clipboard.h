#pragma once

#include <optional>
#include <string>

namespace shellglue {

// The desktop's clipboard, as text. Where there is none, the program keeps one of its own.
class SystemClipboard {
 public:
  std::optional<std::string> read();
  void write(const std::string&);

  // As a paste event wants it: lines end with \n alone. None: nothing to paste.
  std::optional<std::string> read_for_paste();

 private:
  std::string own_text_;
};

}
