#include <doctest/doctest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/end_signals.h"

namespace {

int status_after(int sent, void (*asked_to_end)(int)) {
  const pid_t child = fork();
  if (child == 0) {
    signal(sent, SIG_DFL);
    platform::catch_end_signals(asked_to_end);
    raise(sent);
    while (true) pause();
  }
  int status = 0;
  waitpid(child, &status, 0);
  return status;
}

}

TEST_CASE("a signal to end lets the program end itself, and a second one doesn't wait for that") {
  for (const int sent : {SIGTERM, SIGINT, SIGHUP}) {
    CAPTURE(sent);
    const int orderly = status_after(sent, [](int signal) { _exit(signal); });
    CHECK((WIFEXITED(orderly) && WEXITSTATUS(orderly) == sent));
    const int forced = status_after(sent, [](int signal) { raise(signal); });
    CHECK((WIFSIGNALED(forced) && WTERMSIG(forced) == sent));
  }
}
