#include "main/single_instance.h"

#include <cstdlib>
#include <mutex>

#include "base/log.h"
#include "local/data_folders.h"
#include "platform/instance.h"

namespace single_instance {
namespace {

std::mutex lock;
std::function<void()> quit = [] { std::_Exit(EXIT_SUCCESS); };

void asked_to_quit() {
  log::info("talverno::diagnostics", "a newer client asks this one to close");
  const std::scoped_lock held(lock);
  quit();
}

}

void take_over() {
  if (data_folders::is_test_window()) return;
  instance::close_running();
  static auto& running = *new instance::Running(asked_to_quit);  // to the very end
  (void)running;
}

void on_quit(std::function<void()> how) {
  const std::scoped_lock held(lock);
  quit = std::move(how);
}

}
