#include "main/run_log.h"

#include <system_error>

#include <unistd.h>

#include "base/log.h"
#include "local/data_folders.h"
#include "platform/product.h"

namespace run_log {

void start() {
  log::set_filter("info,talverno=debug,discord=debug,voice=debug,plindor=debug,glpainter=warn");
  const auto& folder = data_folders::config();
  if (!folder.empty()) open_in(folder, data_folders::is_test_window());
  log::info("talverno::diagnostics", "{} {} starting (pid {})", product::NAME, product::VERSION, getpid());
  if (data_folders::is_test_window())
    log::info("talverno::diagnostics", "test window: settings kept apart from the {} in use, in {}", product::NAME,
              folder.empty() ? "no folder" : folder.filename().string());
}

void open_in(const std::filesystem::path& folder, bool test_window) {
  std::error_code ignored;
  std::filesystem::create_directories(folder, ignored);
  if (test_window) {
    log::open_file(folder / "talverno-test.log");
    return;
  }
  const auto current = folder / "talverno.log";
  if (std::filesystem::is_regular_file(current, ignored) && std::filesystem::file_size(current, ignored) > 0)
    std::filesystem::rename(current, folder / "talverno-previous.log", ignored);
  if (!log::open_file(current)) log::open_file(folder / "talverno-2.log");
}

}
