/*
 * Crashes a forked child on purpose and reads the log it leaves behind, since the process that
 * makes the checks has to outlive the crash. The three crashes share one folder and build on each
 * other: the second start moves the first log aside, and the third finds a folder where its log
 * should go.
 */
#include <stdexcept>
#include <string>
#include <thread>

#include <doctest/doctest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/files.h"
#include "main/crash_report.h"
#include "main/run_log.h"

namespace {

const files::Path folder = std::filesystem::temp_directory_path() / ("talverno-crash-test-" + std::to_string(getpid()));

std::string log_of(void (*crash)(), int expected_signal) {
  const pid_t child = fork();
  if (child == 0) {
    close(STDERR_FILENO);
    run_log::open_in(folder, false);
    crash_report::install();
    crash();
    // Reached only if the crash returns. The child then ends without a signal and the parent's
    // WIFSIGNALED check fails.
    _exit(0);
  }
  int status = 0;
  waitpid(child, &status, 0);
  CHECK(WIFSIGNALED(status));
  CHECK(WTERMSIG(status) == expected_signal);
  return files::read(folder / "talverno.log").value_or("no log");
}

}

TEST_CASE("crash report: the reason and a backtrace are in the log, and the system learns of the crash") {
  const std::string first = log_of([] { raise(SIGSEGV); }, SIGSEGV);
  CHECK(first.starts_with("NATIVE CRASH: SEGV at 0x"));
  const std::string program = program_invocation_short_name;
  CHECK(first.find(program + "(") != first.npos);

  const std::string second =
      log_of([] { std::thread([] { throw std::runtime_error("no tea left"); }).join(); }, SIGABRT);
  // A Linux thread name holds at most 15 bytes, and a new thread inherits its creator's, hence the
  // cut.
  CHECK(second.find("PANIC on thread '" + program.substr(0, 15) + "': no tea left") != second.npos);
  CHECK(second.find("NATIVE CRASH: ABRT") != second.npos);
  CHECK(files::read(folder / "talverno-previous.log") == first);

  // A folder in the way of the file: nothing is rotated.
  std::filesystem::remove(folder / "talverno.log");
  std::filesystem::create_directories(folder / "talverno.log");
  CHECK(log_of([] { raise(SIGBUS); }, SIGBUS) == "no log");
  CHECK(files::read(folder / "talverno-2.log")->starts_with("NATIVE CRASH: BUS"));
  CHECK(files::read(folder / "talverno-previous.log") == first);
  files::remove_tree(folder);
}
