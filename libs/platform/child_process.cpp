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
#include "base/text/characters.h"

extern char** environ;

namespace platform {
namespace {

// Opens a file in memory that contains the text. Negative: there is no memory.
int open_input(std::string_view text) {
  const int file = memfd_create("talverno-input", MFD_CLOEXEC);
  if (file < 0 || pwrite(file, text.data(), text.size(), 0) == ssize_t(text.size())) return file;
  close(file);
  return -1;
}

// `errors`: the file for its standard error; negative: none.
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

// For the standard error of a program. Negative: there is no memory.
int open_errors() {
  return memfd_create("talverno-errors", MFD_CLOEXEC);
}

// Closes the file, and returns what was written to it.
std::string close_errors(int file) {
  std::string said = files::read("/proc/self/fd/" + std::to_string(file)).value_or("");
  close(file);
  return said;
}

// Most programs report an error as a sentence, with details in the next lines.
std::string first_line(std::string_view said) {
  const std::string_view line = text::trim(said.substr(0, said.find('\n')));
  return std::string(line.ends_with(':') ? line.substr(0, line.size() - 1) : line);
}

}

Result<void> start_program(std::vector<std::string> arguments, std::optional<std::string_view> input,
                           std::function<void(const base::Error&)> failed) {
  const int errors = failed && input ? open_errors() : -1;  // a browser may write for days, and all of it would be kept
  const auto child = spawn(arguments, errors, input);
  if (!child) {
    if (errors >= 0) close(errors);
    return std::unexpected(child.error());
  }
  constexpr std::chrono::seconds HAS_STARTED{10};
  const auto until = std::chrono::steady_clock::now() + HAS_STARTED;
  std::thread([child = *child, program = arguments[0], errors, until, failed = std::move(failed)] {
    int status = 0;
    const bool has_failed = waitpid(child, &status, 0) == child && status != 0;
    const std::string said = errors >= 0 ? first_line(close_errors(errors)) : "";
    if (!has_failed) return;
    log::warn("talverno::platform", "{} failed: {}", program, status);
    if (failed && std::chrono::steady_clock::now() < until) failed({said.empty() ? program : said});
  }).detach();
  return {};
}

Result<int> run_program(std::vector<std::string> arguments, std::optional<std::chrono::milliseconds> limit,
                        std::string* errors) {
  const int said = errors ? open_errors() : -1;
  const auto child = spawn(arguments, said);
  const Result<int> code = child ? wait_for(*child, limit) : std::unexpected(child.error());
  if (said >= 0) *errors = close_errors(said);
  return code;
}

}
