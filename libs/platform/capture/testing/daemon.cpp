/*
 * Starts a command through a shell that prints its process id and then turns into the command by
 * exec, so the first line read is the id to signal.
 */
#include "platform/capture/testing/daemon.h"

#include <signal.h>

namespace capture::testing {

Daemon::Daemon(const std::string& command)
    : output_(popen(("echo $$; exec " + command + " 2>/dev/null").c_str(), "re")), process_(std::stoi(read_line())) {}

Daemon::~Daemon() {
  // Comes first, because pclose() waits until the program has ended.
  kill(process_, SIGTERM);
  pclose(output_);
}

std::string Daemon::read_line() {
  std::string line;
  for (int letter; (letter = std::fgetc(output_)) != EOF && letter != '\n';) line += char(letter);
  return line;
}

void Daemon::signal(int number) const {
  kill(process_, number);
}

}
