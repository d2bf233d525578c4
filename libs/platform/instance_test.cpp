/*
 * Forks real client processes and lets them take each other's place through the socket and lock in
 * a temporary runtime folder. Each child becomes the running client, reports that through a pipe
 * and then sleeps; its callback, on the listener's thread, decides how it reacts to being asked to
 * quit. The parent tells from the exit status or signal whether the child went by itself or was
 * killed.
 */
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include <doctest/doctest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/folders.h"
#include "platform/instance.h"

namespace {

using instance::Running;
using Answer = Running::Answer;

struct Exit {
  int status, signal;
};

// The children inherit the variable through fork, so all of them meet in this folder and not at
// the user's real client. The process id keeps parallel test runs apart.
struct Folder {
  const std::filesystem::path path =
      std::filesystem::temp_directory_path() / ("talverno-instance-test-" + std::to_string(getpid()));
  Folder() {
    std::filesystem::create_directories(path);
    setenv("XDG_RUNTIME_DIR", path.c_str(), 1);
  }
  ~Folder() { std::filesystem::remove_all(path); }
};

// A client in a process of its own.
pid_t start_client(void (*asked_to_quit)(Running*), int ready = -1) {
  const pid_t client = fork();
  if (client != 0) return client;
  // doctest installs a handler for SIGTERM, which the child inherits and which would report a
  // failed test.
  signal(SIGTERM, SIG_DFL);
  std::unique_ptr<Running> running;
  running = Running::take_over([&] { asked_to_quit(running.get()); }).value();
  if (!running) _exit(1);
  (void)!write(ready, "!", 1);
  // The child must not return into the test, where its copy of Folder would delete the directory
  // the others use.
  for (;;) pause();
}

pid_t start_first_client(void (*asked_to_quit)(Running*)) {
  int ready[2];
  REQUIRE(pipe(ready) == 0);
  const pid_t client = start_client(asked_to_quit, ready[1]);
  char word;
  (void)!read(ready[0], &word, 1);
  CHECK(instance::running_process() == client);
  return client;
}

// The field that doesn't apply gets a value no check expects: status -1 after a signal, signal 0
// after an exit.
Exit await_end(pid_t client) {
  int status = 0;
  waitpid(client, &status, 0);
  return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, WIFSIGNALED(status) ? WTERMSIG(status) : 0};
}

Exit close_client(void (*asked_to_quit)(Running*)) {
  const pid_t client = start_first_client(asked_to_quit);
  // The client gets 200 ms to go by itself, then 100 ms after SIGTERM and 100 ms after SIGKILL.
  CHECK(instance::close_running(std::chrono::milliseconds(200)));
  CHECK_FALSE(instance::running_process());
  return await_end(client);
}

}

TEST_CASE_FIXTURE(Folder, "instance: a newcomer closes the running client, by force if need be") {
  CHECK(instance::close_running());  // there is none
  CHECK(close_client([](auto*) { _exit(7); }).status == 7);
  CHECK(close_client([](auto*) {}).signal == SIGTERM);  // the last client's socket file still exists

  // The user takes longer than any time limit.
  const auto ask_user = [](Running* running) {
    // Lifts the limit, so the 400 ms below may exceed the 200 ms of close_client.
    running->answer(Answer::Wait);
    usleep(400'000);
    _exit(9);
  };
  CHECK(close_client(ask_user).status == 9);
  const auto hang_at_last = [](Running* running) {
    running->answer(Answer::Wait);
    usleep(400'000);
    // Brings the limit back. The process then sleeps on, so SIGTERM must follow.
    running->answer(Answer::Goes);
  };
  CHECK(close_client(hang_at_last).signal == SIGTERM);
}

TEST_CASE_FIXTURE(Folder, "instance: of several newcomers one is left") {
  std::vector<pid_t> clients{start_first_client([](Running* running) {
    running->answer(Answer::Wait);
    usleep(100'000);
    _exit(7);
  })};
  for (int i = 0; i < 4; ++i) clients.push_back(start_client([](Running*) { _exit(7); }));
  // waitpid gives 0 while a child runs; otherwise it has ended and is reaped here. The loop waits
  // about ten seconds at most.
  for (int tries = 0; clients.size() > 1 && tries < 1000; ++tries, usleep(10'000))
    std::erase_if(clients, [](pid_t client) { return waitpid(client, nullptr, WNOHANG) != 0; });
  CHECK(clients == std::vector{instance::running_process().value_or(0)});
  for (const pid_t client : clients) kill(client, SIGKILL), await_end(client);
}

TEST_CASE_FIXTURE(Folder, "instance: nobody waits for ever for a client that can't be reached") {
  const pid_t client = start_first_client([](Running*) { _exit(7); });
  // The client still holds the lock but can't be found, so each try costs 10 ms of patience and
  // the fifth ends in the error.
  std::filesystem::remove(folders::runtime() / "instance");
  CHECK_FALSE(Running::take_over([] {}, std::chrono::milliseconds(50)));
  kill(client, SIGKILL);
  await_end(client);
}
