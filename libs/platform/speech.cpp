#include "platform/speech.h"

#include <algorithm>

#include "platform/child_process.h"

namespace platform {

Result<void> speak(std::string_view text, int rate) {
  const int percent = std::clamp(rate, -10, 10) * 10;
  // After "--" no text can be an option.
  return start_program({"spd-say", "--wait", "--rate", std::to_string(percent), "--", std::string(text)});
}

}
