#include <cstdio>

#include <mimalloc.h>

#include "appshell/shell.h"
#include "backend/link.h"
#include "base/log.h"
#include "local/data_folders.h"
#include "local/prefs/store.h"
#include "main/build_app.h"
#include "main/crash_report.h"
#include "main/run_log.h"
#include "main/single_instance.h"
#include "platform/product.h"

// Absent from builds with sanitizers, which bring an allocator of their own.
#pragma weak mi_option_set

namespace {

// Freed memory goes back to the system at once.
void set_up_allocator() {
  if (mi_option_set) mi_option_set(mi_option_decommit_delay, 0);
}

appshell::WindowOptions window_options(const client::Launch& launch) {
  const auto prefs = data_folders::config() / "prefs.json";
  return {.title = launch.demo ? "TalVerno (demo)" : "TalVerno",
          .app_id = product::PROGRAM,
          .size = {1280, 800},
          .min_size = {940, 560},
          .icon = {},
          .decorations = prefs::wants_system_title_bar(prefs),
          .paced = launch.scroll_bench.empty()};
}

}

int main(int count, char** texts) {
  const client::Launch launch = client::launch_of({texts, size_t(count)});
  set_up_allocator();
  run_log::start();
  crash_report::install();
  single_instance::take_over();

  // Before the window: it connects while the window opens.
  std::unique_ptr<backend::Link> link = backend::spawn_network_thread(launch.demo);
  const auto error = appshell::run_application(window_options(launch), [&](appshell::CreationInfo info) {
    return client::build_app(info, std::move(link), launch);
  });
  if (!error) {
    log::info("talverno", "TalVerno exited normally (window closed)");
    return 0;
  }
  log::error("talverno", "TalVerno exited with an error: {}", *error);
  std::fputs((*error + "\n").c_str(), stderr);
  return 1;
}
