#include <thread>

#include <doctest/doctest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "decoder/sandbox.h"

TEST_CASE("decoder: it can start threads, but a file that takes it over can't start processes") {
  const pid_t decoder = fork();
  if (!decoder) {
    sandbox::enter(64 << 20, 15);
    std::thread([] {}).join();
    _exit(fork() < 0 ? 0 : 1);
  }
  int code = 1;
  waitpid(decoder, &code, 0);
  CHECK(code == 0);
}
