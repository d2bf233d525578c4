#include <cstdlib>
#include <filesystem>
#include <string>

#include <doctest/doctest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/instance.h"

namespace {

struct Exit {
  int status, signal;
};

// A second client in a process of its own, closed from here.
Exit close_client(void (*asked_to_quit)(instance::Running&)) {
  int ready[2];
  REQUIRE(pipe(ready) == 0);
  const pid_t client = fork();
  if (client == 0) {
    signal(SIGTERM, SIG_DFL);
    std::unique_ptr<instance::Running> running;
    running = std::make_unique<instance::Running>([&] { asked_to_quit(*running); });
    (void)!write(ready[1], "!", 1);
    for (;;) pause();
  }
  char word;
  (void)!read(ready[0], &word, 1);
  CHECK(instance::running_process() == client);
  CHECK(instance::close_running(std::chrono::milliseconds(200)));
  CHECK_FALSE(instance::running_process());
  int status = 0;
  waitpid(client, &status, 0);
  return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, WIFSIGNALED(status) ? WTERMSIG(status) : 0};
}

}

TEST_CASE("instance: a newcomer closes the running client, by force if need be") {
  const auto folder = std::filesystem::temp_directory_path() / ("talverno-instance-test-" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);

  CHECK(instance::close_running());  // there is none
  CHECK(close_client([](auto&) { _exit(7); }).status == 7);
  CHECK(close_client([](auto&) {}).signal == SIGTERM);  // the socket file of the one before lies still there

  // Its user takes longer than any patience.
  const auto ask_user = [](instance::Running& running) {
    running.answer(instance::Running::Answer::Wait);
    usleep(400'000);
    _exit(9);
  };
  CHECK(close_client(ask_user).status == 9);
  std::filesystem::remove_all(folder);
}
