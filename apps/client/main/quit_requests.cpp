#include "main/quit_requests.h"

#include <cstdlib>
#include <mutex>
#include <string>

#include "base/end_program.h"
#include "base/log.h"
#include "local/data_folders.h"
#include "platform/end_signals.h"
#include "platform/installation.h"

namespace quit_requests {
namespace {

std::mutex lock;
std::function<void(By)> quit = [](By) { base::end_program(EXIT_SUCCESS); };
instance::Running* running = nullptr;  // until the process ends

void asked_to_quit(By by, std::string_view name) {
  log::info("talverno::diagnostics", "{} asks this one to close", name);
  installation::end_run();  // if the process is killed from now on, that is no crash
  const std::scoped_lock held(lock);
  quit(by);
}

}

Result<bool> take_over() {
  if (data_folders::is_test_window()) return true;
  auto taken = instance::Running::take_over([] { asked_to_quit(By::NewClient, "a newer client"); });
  if (!taken) return std::unexpected(taken.error());
  running = taken->release();
  return running != nullptr;
}

void listen_to_signals() {
  platform::catch_end_signals([](int signal) { asked_to_quit(By::Signal, "signal " + std::to_string(signal)); });
}

void on_quit(std::function<void(By)> how) {
  const std::scoped_lock held(lock);
  quit = std::move(how);
}

void answer(Answer answer) {
  if (running) running->answer(answer);
}

}
