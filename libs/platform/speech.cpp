#include "platform/speech.h"

#include <algorithm>
#include <string>
#include <utility>

#include "platform/child_process.h"

namespace platform {

Result<void> speak(std::string_view text, int rate, std::function<void(const base::Error&)> failed) {
  constexpr std::string_view COMMAND =
      "!-!";  // what follows this in a line is a command to the speech service, not text
  const int percent = std::clamp(rate, -10, 10) * 10;
  std::string line(text);
  std::ranges::replace(line, '\n', ' ');  // else every line would be a separate message
  for (size_t at = 0; (at = line.find(COMMAND, at)) != line.npos; ++at) line.insert(at + 1, " ");
  return start_program({"spd-say", "--wait", "--rate", std::to_string(percent), "--pipe-mode"}, line + '\n',
                       std::move(failed));
}

}
