#include "platform/child_process.h"

#include <cerrno>
#include <cstring>
#include <thread>

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/files.h"
#include "base/log.h"

extern char** environ;

namespace platform {
namespace {

// With the text in it, to be read from its start. Negative: there is no memory.
int open_input(std::string_view text) {
  const int file = memfd_create("talverno-input", MFD_CLOEXEC);
  if (file < 0 || pwrite(file, text.data(), text.size(), 0) == ssize_t(text.size())) return file;
  close(file);
  return -1;
}

// What it says as errors goes to the file `errors`, unless that is negative.
Result<pid_t> spawn(std::vector<std::string>& arguments, int errors, std::optional<std::string_view> input = {}) {
  const int in = input ? open_input(*input) : -1;
  if (input && in < 0) return std::unexpected(base::Error{std::strerror(errno)});
  std::vector<char*> list;
  for (std::string& argument : arguments) list.push_back(argument.data());
  list.push_back(nullptr);
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  if (errors >= 0) posix_spawn_file_actions_adddup2(&files, errors, STDERR_FILENO);
  if (input) {
    posix_spawn_file_actions_adddup2(&files, in, STDIN_FILENO);
    posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
  }
  pid_t child = 0;
  const int problem = posix_spawnp(&child, list[0], &files, nullptr, list.data(), environ);
  posix_spawn_file_actions_destroy(&files);
  if (in >= 0) close(in);
  if (problem) return std::unexpected(base::Error{std::strerror(problem)});
  return child;
}

Result<int> wait_for(pid_t child, std::optional<std::chrono::milliseconds> limit) {
  constexpr std::chrono::milliseconds STEP{20};
  int status = 0;
  for (pid_t ended; (ended = waitpid(child, &status, limit ? WNOHANG : 0)) != child;) {
    if (ended < 0 && errno != EINTR) return std::unexpected(base::Error{std::strerror(errno)});
    std::this_thread::sleep_for(STEP);
    if (limit && (*limit -= STEP).count() <= 0) kill(child, SIGKILL);
  }
  return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

}

Result<void> start_program(std::vector<std::string> arguments, std::optional<std::string_view> input) {
  const auto child = spawn(arguments, -1, input);
  if (!child) return std::unexpected(child.error());
  std::thread([child = *child, program = arguments[0]] {
    int status = 0;
    if (waitpid(child, &status, 0) == child && status != 0)
      log::warn("talverno::platform", "{} failed: {}", program, status);
  }).detach();
  return {};
}

Result<int> run_program(std::vector<std::string> arguments, std::optional<std::chrono::milliseconds> limit,
                        std::string* errors) {
  const int said = errors ? memfd_create("talverno-errors", MFD_CLOEXEC) : -1;
  const auto child = spawn(arguments, said);
  const Result<int> code = child ? wait_for(*child, limit) : std::unexpected(child.error());
  if (said >= 0) {
    *errors = files::read("/proc/self/fd/" + std::to_string(said)).value_or("");
    close(said);
  }
  return code;
}

}
