#include "main/quit_requests.h"

#include <cstdlib>
#include <mutex>
#include <string>

#include "base/log.h"
#include "local/data_folders.h"
#include "platform/end_signals.h"
#include "platform/instance.h"

namespace quit_requests {
namespace {

std::mutex lock;
std::function<void()> quit = [] { std::_Exit(EXIT_SUCCESS); };

void asked_to_quit(std::string_view by) {
  log::info("talverno::diagnostics", "{} asks this one to close", by);
  const std::scoped_lock held(lock);
  quit();
}

}

void take_over() {
  if (data_folders::is_test_window()) return;
  instance::close_running();
  static auto& running = *new instance::Running([] { asked_to_quit("a newer client"); });  // to the very end
  (void)running;
}

void listen_to_signals() {
  platform::catch_end_signals([](int signal) { asked_to_quit("signal " + std::to_string(signal)); });
}

void on_quit(std::function<void()> how) {
  const std::scoped_lock held(lock);
  quit = std::move(how);
}

}
