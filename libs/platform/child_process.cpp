#include "platform/child_process.h"

#include <cstring>
#include <thread>

#include <spawn.h>
#include <sys/wait.h>

#include "base/log.h"

extern char** environ;

namespace platform {

Result<void> start_program(std::vector<std::string> arguments) {
  std::vector<char*> list;
  for (std::string& argument : arguments) list.push_back(argument.data());
  list.push_back(nullptr);
  pid_t child = 0;
  if (const int problem = posix_spawnp(&child, list[0], nullptr, nullptr, list.data(), environ))
    return std::unexpected(base::Error{std::strerror(problem)});
  std::thread([child, program = arguments[0]] {
    int status = 0;
    if (waitpid(child, &status, 0) == child && status != 0)
      log::warn("talverno::platform", "{} failed: {}", program, status);
  }).detach();
  return {};
}

}
