#include "main/quit_requests.h"

#include <cstdlib>
#include <mutex>
#include <string>

#include "base/end_program.h"
#include "base/log.h"
#include "local/data_folders.h"
#include "platform/end_signals.h"
#include "platform/instance.h"

namespace quit_requests {
namespace {

std::mutex lock;
std::function<void(By)> quit = [](By) { base::end_program(EXIT_SUCCESS); };
instance::Running* running = nullptr;  // to the very end

void asked_to_quit(By by, std::string_view name) {
  log::info("talverno::diagnostics", "{} asks this one to close", name);
  const std::scoped_lock held(lock);
  quit(by);
}

}

bool take_over() {
  if (data_folders::is_test_window()) return true;
  if (!instance::close_running() && instance::running_process()) return false;
  running = new instance::Running([] { asked_to_quit(By::NewClient, "a newer client"); });
  return true;
}

void listen_to_signals() {
  platform::catch_end_signals([](int signal) { asked_to_quit(By::Signal, "signal " + std::to_string(signal)); });
}

void on_quit(std::function<void(By)> how) {
  const std::scoped_lock held(lock);
  quit = std::move(how);
}

void ask_for_patience() {
  if (running) running->answer(instance::Running::Answer::Wait);
}

void refuse() {
  if (running) running->answer(instance::Running::Answer::Stays);
}

}
