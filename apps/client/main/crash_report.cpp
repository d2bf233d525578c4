#include "main/crash_report.h"

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <string>

#include <dlfcn.h>
#include <execinfo.h>
#include <fcntl.h>
#include <pthread.h>
#include <signal.h>
#include <unistd.h>

#include "base/log.h"

namespace crash_report {
namespace {

constexpr int SIGNALS[]{SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT};
constexpr int DEEPEST = 64;

char log_path[4096];

// A signal handler may only make the simplest calls: it must not allocate memory or take locks.
struct Line {
  char text[1024];
  size_t size = 0;

  Line& operator<<(const char* words) {
    for (; *words && size < sizeof text; ++words) text[size++] = *words;
    return *this;
  }
  Line& operator<<(uintptr_t number) {
    char digits[2 * sizeof number + 1];
    char* first = digits + sizeof digits - 1;
    *first = 0;
    do *--first = "0123456789abcdef"[number & 15];
    while (number >>= 4);
    return *this << "0x" << static_cast<const char*>(first);
  }
};

void on_crash(int signal, siginfo_t* reason, void*) {
  void* const address = reason->si_addr;
  void* frames[DEEPEST];
  const int depth = backtrace(frames, DEEPEST);
  Dl_info module{};
  for (int i = 2; i < depth && !module.dli_fname; ++i)
    dladdr(frames[i], &module);  // past this function and the signal's

  Line line;
  line << "NATIVE CRASH: " << (sigabbrev_np(signal) ? sigabbrev_np(signal) : "signal") << " at " << uintptr_t(address)
       << " in " << (module.dli_fname ? module.dli_fname : "unknown") << " (module base " << uintptr_t(module.dli_fbase)
       << ")\n";
  const int file = open(log_path, O_WRONLY | O_APPEND | O_CLOEXEC);
  for (const int output : {file, STDERR_FILENO}) {
    if (output < 0) continue;
    (void)!write(output, line.text, line.size);
    backtrace_symbols_fd(frames, depth, output);
  }
  raise(signal);  // the handler is gone after one call: now the system does what it always does
}

std::string reason_of(std::exception_ptr thrown) {
  if (!thrown) return "terminated";
  try {
    std::rethrow_exception(thrown);
  } catch (const std::exception& problem) {
    return problem.what();
  } catch (...) {
    return "an exception of an unknown kind";
  }
}

[[noreturn]] void on_terminate() {
  char thread[16] = "unnamed";
  pthread_getname_np(pthread_self(), thread, sizeof thread);
  log::error("talverno::diagnostics", "PANIC on thread '{}': {}", thread, reason_of(std::current_exception()));
  std::abort();  // its signal adds the backtrace
}

}

void install() {
  std::strncpy(log_path, log::file().c_str(), sizeof log_path - 1);
  void* first[1];
  backtrace(first, 1);  // loads the libraries that it needs, which a crashed program can't do

  static char stack[65536];  // the crash may come from a full stack
  const stack_t own_stack{.ss_sp = stack, .ss_flags = 0, .ss_size = sizeof stack};
  sigaltstack(&own_stack, nullptr);
  struct sigaction action{};
  action.sa_sigaction = on_crash;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK | int(SA_RESETHAND);
  for (const int signal : SIGNALS) sigaction(signal, &action, nullptr);
  std::set_terminate(on_terminate);
}

}
